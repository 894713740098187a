{"alphaTest": true}
