{"transparent": true}
