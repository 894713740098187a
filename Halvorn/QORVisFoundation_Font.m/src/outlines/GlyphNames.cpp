/*
 * Turns PostScript glyph names into Unicode values, and codes of the standard encoding into glyph
 * names. Both tables are text, split into words at the first call of their lookup function and
 * kept from then on. The two lookups work in a chain for composed glyphs: code 194 gives the name
 * acute, the name gives 00B4, and that value picks the entry in the glyph table of the font. The
 * name table has to stay sorted, since it is searched by halves, and in both tables a word that
 * starts with a digit is taken for a number where a name could stand as well.
 */
#include "outlines/GlyphNames.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <vector>

#include "outlines/PostScriptText.h"
#include "outlines/QORType1Font.h"

namespace {

// Names with the one or two characters that they stand for.
constexpr char Names[] =
    "A 0041 AE 00C6 AEacute 01FC AEsmall F7E6 Aacute 00C1 Aacutesmall F7E1 Abreve 0102 Acircumflex 00C2 "
    "Acircumflexsmall F7E2 Acute F6C9 Acutesmall F7B4 Adieresis 00C4 Adieresissmall F7E4 Agrave 00C0 "
    "Agravesmall F7E0 Alpha 0391 Alphatonos 0386 Amacron 0100 Aogonek 0104 Aring 00C5 Aringacute 01FA "
    "Aringsmall F7E5 Asmall F761 Atilde 00C3 Atildesmall F7E3 B 0042 Beta 0392 Brevesmall F6F4 Bsmall F762 "
    "C 0043 Cacute 0106 Caron F6CA Caronsmall F6F5 Ccaron 010C Ccedilla 00C7 Ccedillasmall F7E7 "
    "Ccircumflex 0108 Cdotaccent 010A Cedillasmall F7B8 Chi 03A7 Circumflexsmall F6F6 Csmall F763 D 0044 "
    "Dcaron 010E Dcroat 0110 Delta 0394 2206 Dieresis F6CB DieresisAcute F6CC DieresisGrave F6CD "
    "Dieresissmall F7A8 Dotaccentsmall F6F7 Dsmall F764 E 0045 Eacute 00C9 Eacutesmall F7E9 Ebreve 0114 "
    "Ecaron 011A Ecircumflex 00CA Ecircumflexsmall F7EA Edieresis 00CB Edieresissmall F7EB Edotaccent 0116 "
    "Egrave 00C8 Egravesmall F7E8 Emacron 0112 Eng 014A Eogonek 0118 Epsilon 0395 Epsilontonos 0388 "
    "Esmall F765 Eta 0397 Etatonos 0389 Eth 00D0 Ethsmall F7F0 Euro 20AC F 0046 Fsmall F766 G 0047 "
    "Gamma 0393 Gbreve 011E Gcaron 01E6 Gcircumflex 011C Gcommaaccent 0122 Gdotaccent 0120 Grave F6CE "
    "Gravesmall F760 Gsmall F767 H 0048 H18533 25CF H18543 25AA H18551 25AB H22073 25A1 Hbar 0126 "
    "Hcircumflex 0124 Hsmall F768 Hungarumlaut F6CF Hungarumlautsmall F6F8 I 0049 IJ 0132 Iacute 00CD "
    "Iacutesmall F7ED Ibreve 012C Icircumflex 00CE Icircumflexsmall F7EE Idieresis 00CF "
    "Idieresissmall F7EF Idotaccent 0130 Ifraktur 2111 Igrave 00CC Igravesmall F7EC Imacron 012A "
    "Iogonek 012E Iota 0399 Iotadieresis 03AA Iotatonos 038A Ismall F769 Itilde 0128 J 004A "
    "Jcircumflex 0134 Jsmall F76A K 004B Kappa 039A Kcommaaccent 0136 Ksmall F76B L 004C LL F6BF "
    "Lacute 0139 Lambda 039B Lcaron 013D Lcommaaccent 013B Ldot 013F Lslash 0141 Lslashsmall F6F9 "
    "Lsmall F76C M 004D Macron F6D0 Macronsmall F7AF Msmall F76D Mu 039C N 004E Nacute 0143 Ncaron 0147 "
    "Ncommaaccent 0145 Nsmall F76E Ntilde 00D1 Ntildesmall F7F1 Nu 039D O 004F OE 0152 OEsmall F6FA "
    "Oacute 00D3 Oacutesmall F7F3 Obreve 014E Ocircumflex 00D4 Ocircumflexsmall F7F4 Odieresis 00D6 "
    "Odieresissmall F7F6 Ogoneksmall F6FB Ograve 00D2 Ogravesmall F7F2 Ohorn 01A0 Ohungarumlaut 0150 "
    "Omacron 014C Omega 03A9 2126 Omegatonos 038F Omicron 039F Omicrontonos 038C Oslash 00D8 "
    "Oslashacute 01FE Oslashsmall F7F8 Osmall F76F Otilde 00D5 Otildesmall F7F5 P 0050 Phi 03A6 "
    "Pi 03A0 220F Psi 03A8 Psmall F770 Q 0051 Qsmall F771 R 0052 Racute 0154 Rcaron 0158 Rcommaaccent 0156 "
    "Rfraktur 211C Rho 03A1 Ringsmall F6FC Rsmall F772 S 0053 SF010000 250C SF020000 2514 SF030000 2510 "
    "SF040000 2518 SF050000 253C SF060000 252C SF070000 2534 SF080000 251C SF090000 2524 SF100000 2500 "
    "SF110000 2502 SF190000 2561 SF200000 2562 SF210000 2556 SF220000 2555 SF230000 2563 SF240000 2551 "
    "SF250000 2557 SF260000 255D SF270000 255C SF280000 255B SF360000 255E SF370000 255F SF380000 255A "
    "SF390000 2554 SF400000 2569 SF410000 2566 SF420000 2560 SF430000 2550 SF440000 256C SF450000 2567 "
    "SF460000 2568 SF470000 2564 SF480000 2565 SF490000 2559 SF500000 2558 SF510000 2552 SF520000 2553 "
    "SF530000 256B SF540000 256A Sacute 015A Scaron 0160 Scaronsmall F6FD Scedilla 015E Scircumflex 015C "
    "Scommaaccent 0218 Sigma 03A3 2211 Ssmall F773 T 0054 Tau 03A4 Tbar 0166 Tcaron 0164 Tcommaaccent 0162 "
    "Theta 0398 Thorn 00DE Thornsmall F7FE Tildesmall F6FE Tsmall F774 U 0055 Uacute 00DA Uacutesmall F7FA "
    "Ubreve 016C Ucircumflex 00DB Ucircumflexsmall F7FB Udieresis 00DC Udieresissmall F7FC Ugrave 00D9 "
    "Ugravesmall F7F9 Uhorn 01AF Uhungarumlaut 0170 Umacron 016A Uogonek 0172 Upsilon 03A5 Upsilon1 03D2 "
    "Upsilondieresis 03AB Upsilontonos 038E Uring 016E Usmall F775 Utilde 0168 V 0056 Vsmall F776 W 0057 "
    "Wacute 1E82 Wcircumflex 0174 Wdieresis 1E84 Wgrave 1E80 Wsmall F777 X 0058 Xi 039E Xsmall F778 Y 0059 "
    "Yacute 00DD Yacutesmall F7FD Ycircumflex 0176 Ydieresis 0178 Ydieresissmall F7FF Ygrave 1EF2 "
    "Ysmall F779 Z 005A Zacute 0179 Zcaron 017D Zcaronsmall F6FF Zdotaccent 017B Zeta 0396 Zsmall F77A "
    "a 0061 aacute 00E1 abreve 0103 acircumflex 00E2 acute 00B4 acutecomb 0301 adieresis 00E4 ae 00E6 "
    "aeacute 01FD afii00208 2015 afii08941 20A4 afii10017 0410 afii10018 0411 afii10019 0412 "
    "afii10020 0413 afii10021 0414 afii10022 0415 afii10023 0401 afii10024 0416 afii10025 0417 "
    "afii10026 0418 afii10027 0419 afii10028 041A afii10029 041B afii10030 041C afii10031 041D "
    "afii10032 041E afii10033 041F afii10034 0420 afii10035 0421 afii10036 0422 afii10037 0423 "
    "afii10038 0424 afii10039 0425 afii10040 0426 afii10041 0427 afii10042 0428 afii10043 0429 "
    "afii10044 042A afii10045 042B afii10046 042C afii10047 042D afii10048 042E afii10049 042F "
    "afii10050 0490 afii10051 0402 afii10052 0403 afii10053 0404 afii10054 0405 afii10055 0406 "
    "afii10056 0407 afii10057 0408 afii10058 0409 afii10059 040A afii10060 040B afii10061 040C "
    "afii10062 040E afii10063 F6C4 afii10064 F6C5 afii10065 0430 afii10066 0431 afii10067 0432 "
    "afii10068 0433 afii10069 0434 afii10070 0435 afii10071 0451 afii10072 0436 afii10073 0437 "
    "afii10074 0438 afii10075 0439 afii10076 043A afii10077 043B afii10078 043C afii10079 043D "
    "afii10080 043E afii10081 043F afii10082 0440 afii10083 0441 afii10084 0442 afii10085 0443 "
    "afii10086 0444 afii10087 0445 afii10088 0446 afii10089 0447 afii10090 0448 afii10091 0449 "
    "afii10092 044A afii10093 044B afii10094 044C afii10095 044D afii10096 044E afii10097 044F "
    "afii10098 0491 afii10099 0452 afii10100 0453 afii10101 0454 afii10102 0455 afii10103 0456 "
    "afii10104 0457 afii10105 0458 afii10106 0459 afii10107 045A afii10108 045B afii10109 045C "
    "afii10110 045E afii10145 040F afii10146 0462 afii10147 0472 afii10148 0474 afii10192 F6C6 "
    "afii10193 045F afii10194 0463 afii10195 0473 afii10196 0475 afii10831 F6C7 afii10832 F6C8 "
    "afii10846 04D9 afii299 200E afii300 200F afii301 200D afii57381 066A afii57388 060C afii57392 0660 "
    "afii57393 0661 afii57394 0662 afii57395 0663 afii57396 0664 afii57397 0665 afii57398 0666 "
    "afii57399 0667 afii57400 0668 afii57401 0669 afii57403 061B afii57407 061F afii57409 0621 "
    "afii57410 0622 afii57411 0623 afii57412 0624 afii57413 0625 afii57414 0626 afii57415 0627 "
    "afii57416 0628 afii57417 0629 afii57418 062A afii57419 062B afii57420 062C afii57421 062D "
    "afii57422 062E afii57423 062F afii57424 0630 afii57425 0631 afii57426 0632 afii57427 0633 "
    "afii57428 0634 afii57429 0635 afii57430 0636 afii57431 0637 afii57432 0638 afii57433 0639 "
    "afii57434 063A afii57440 0640 afii57441 0641 afii57442 0642 afii57443 0643 afii57444 0644 "
    "afii57445 0645 afii57446 0646 afii57448 0648 afii57449 0649 afii57450 064A afii57451 064B "
    "afii57452 064C afii57453 064D afii57454 064E afii57455 064F afii57456 0650 afii57457 0651 "
    "afii57458 0652 afii57470 0647 afii57505 06A4 afii57506 067E afii57507 0686 afii57508 0698 "
    "afii57509 06AF afii57511 0679 afii57512 0688 afii57513 0691 afii57514 06BA afii57519 06D2 "
    "afii57534 06D5 afii57636 20AA afii57645 05BE afii57658 05C3 afii57664 05D0 afii57665 05D1 "
    "afii57666 05D2 afii57667 05D3 afii57668 05D4 afii57669 05D5 afii57670 05D6 afii57671 05D7 "
    "afii57672 05D8 afii57673 05D9 afii57674 05DA afii57675 05DB afii57676 05DC afii57677 05DD "
    "afii57678 05DE afii57679 05DF afii57680 05E0 afii57681 05E1 afii57682 05E2 afii57683 05E3 "
    "afii57684 05E4 afii57685 05E5 afii57686 05E6 afii57687 05E7 afii57688 05E8 afii57689 05E9 "
    "afii57690 05EA afii57694 FB2A afii57695 FB2B afii57700 FB4B afii57705 FB1F afii57716 05F0 "
    "afii57717 05F1 afii57718 05F2 afii57723 FB35 afii57793 05B4 afii57794 05B5 afii57795 05B6 "
    "afii57796 05BB afii57797 05B8 afii57798 05B7 afii57799 05B0 afii57800 05B2 afii57801 05B1 "
    "afii57802 05B3 afii57803 05C2 afii57804 05C1 afii57806 05B9 afii57807 05BC afii57839 05BD "
    "afii57841 05BF afii57842 05C0 afii57929 02BC afii61248 2105 afii61289 2113 afii61352 2116 "
    "afii61573 202C afii61574 202D afii61575 202E afii61664 200C afii63167 066D afii64937 02BD agrave 00E0 "
    "aleph 2135 alpha 03B1 alphatonos 03AC amacron 0101 ampersand 0026 ampersandsmall F726 angle 2220 "
    "angleleft 2329 angleright 232A anoteleia 0387 aogonek 0105 apple F8FF approxequal 2248 aring 00E5 "
    "aringacute 01FB arrowboth 2194 arrowdblboth 21D4 arrowdbldown 21D3 arrowdblleft 21D0 "
    "arrowdblright 21D2 arrowdblup 21D1 arrowdown 2193 arrowhorizex F8E7 arrowleft 2190 arrowright 2192 "
    "arrowup 2191 arrowupdn 2195 arrowupdnbse 21A8 arrowvertex F8E6 asciicircum 005E asciitilde 007E "
    "asterisk 002A asteriskmath 2217 asuperior F6E9 at 0040 atilde 00E3 b 0062 backslash 005C bar 007C "
    "beta 03B2 block 2588 braceex F8F4 braceleft 007B braceleftbt F8F3 braceleftmid F8F2 bracelefttp F8F1 "
    "braceright 007D bracerightbt F8FE bracerightmid F8FD bracerighttp F8FC bracketleft 005B "
    "bracketleftbt F8F0 bracketleftex F8EF bracketlefttp F8EE bracketright 005D bracketrightbt F8FB "
    "bracketrightex F8FA bracketrighttp F8F9 breve 02D8 brokenbar 00A6 bsuperior F6EA bullet 2022 c 0063 "
    "cacute 0107 caron 02C7 carriagereturn 21B5 ccaron 010D ccedilla 00E7 ccircumflex 0109 cdotaccent 010B "
    "cedilla 00B8 cent 00A2 centinferior F6DF centoldstyle F7A2 centsuperior F6E0 chi 03C7 circle 25CB "
    "circlemultiply 2297 circleplus 2295 circumflex 02C6 club 2663 colon 003A colonmonetary 20A1 "
    "comma 002C commaaccent F6C3 commainferior F6E1 commasuperior F6E2 congruent 2245 copyright 00A9 "
    "copyrightsans F8E9 copyrightserif F6D9 currency 00A4 cyrBreve F6D1 cyrFlex F6D2 cyrbreve F6D4 "
    "cyrflex F6D5 d 0064 dagger 2020 daggerdbl 2021 dblGrave F6D3 dblgrave F6D6 dcaron 010F dcroat 0111 "
    "degree 00B0 delta 03B4 diamond 2666 dieresis 00A8 dieresisacute F6D7 dieresisgrave F6D8 "
    "dieresistonos 0385 divide 00F7 dkshade 2593 dnblock 2584 dollar 0024 dollarinferior F6E3 "
    "dollaroldstyle F724 dollarsuperior F6E4 dong 20AB dotaccent 02D9 dotbelowcomb 0323 dotlessi 0131 "
    "dotlessj F6BE dotmath 22C5 dsuperior F6EB e 0065 eacute 00E9 ebreve 0115 ecaron 011B ecircumflex 00EA "
    "edieresis 00EB edotaccent 0117 egrave 00E8 eight 0038 eightinferior 2088 eightoldstyle F738 "
    "eightsuperior 2078 element 2208 ellipsis 2026 emacron 0113 emdash 2014 emptyset 2205 endash 2013 "
    "eng 014B eogonek 0119 epsilon 03B5 epsilontonos 03AD equal 003D equivalence 2261 estimated 212E "
    "esuperior F6EC eta 03B7 etatonos 03AE eth 00F0 exclam 0021 exclamdbl 203C exclamdown 00A1 "
    "exclamdownsmall F7A1 exclamsmall F721 existential 2203 f 0066 female 2640 ff FB00 ffi FB03 ffl FB04 "
    "fi FB01 figuredash 2012 filledbox 25A0 filledrect 25AC five 0035 fiveeighths 215D fiveinferior 2085 "
    "fiveoldstyle F735 fivesuperior 2075 fl FB02 florin 0192 four 0034 fourinferior 2084 fouroldstyle F734 "
    "foursuperior 2074 fraction 2044 franc 20A3 g 0067 gamma 03B3 gbreve 011F gcaron 01E7 gcircumflex 011D "
    "gcommaaccent 0123 gdotaccent 0121 germandbls 00DF gradient 2207 grave 0060 gravecomb 0300 "
    "greater 003E greaterequal 2265 guillemotleft 00AB guillemotright 00BB guilsinglleft 2039 "
    "guilsinglright 203A h 0068 hbar 0127 hcircumflex 0125 heart 2665 hookabovecomb 0309 house 2302 "
    "hungarumlaut 02DD hyphen 002D 00AD hypheninferior F6E5 hyphensuperior F6E6 i 0069 iacute 00ED "
    "ibreve 012D icircumflex 00EE idieresis 00EF igrave 00EC ij 0133 imacron 012B infinity 221E "
    "integral 222B integralbt 2321 integralex F8F5 integraltp 2320 intersection 2229 invbullet 25D8 "
    "invcircle 25D9 invsmileface 263B iogonek 012F iota 03B9 iotadieresis 03CA iotadieresistonos 0390 "
    "iotatonos 03AF isuperior F6ED itilde 0129 j 006A jcircumflex 0135 k 006B kappa 03BA kcommaaccent 0137 "
    "kgreenlandic 0138 l 006C lacute 013A lambda 03BB lcaron 013E lcommaaccent 013C ldot 0140 less 003C "
    "lessequal 2264 lfblock 258C lira 20A4 ll F6C0 logicaland 2227 logicalnot 00AC logicalor 2228 "
    "longs 017F lozenge 25CA lslash 0142 lsuperior F6EE ltshade 2591 m 006D macron 00AF 02C9 "
    "maichattawalowleftthai F895 maichattawalowrightthai F894 maichattawaupperleftthai F893 "
    "maieklowleftthai F88C maieklowrightthai F88B maiekupperleftthai F88A maihanakatleftthai F884 "
    "maitaikhuleftthai F889 maitholowleftthai F88F maitholowrightthai F88E maithoupperleftthai F88D "
    "maitrilowleftthai F892 maitrilowrightthai F891 maitriupperleftthai F890 male 2642 minus 2212 "
    "minute 2032 msuperior F6EF mu 00B5 03BC multiply 00D7 musicalnote 266A musicalnotedbl 266B n 006E "
    "nacute 0144 napostrophe 0149 ncaron 0148 ncommaaccent 0146 nikhahitleftthai F899 nine 0039 "
    "nineinferior 2089 nineoldstyle F739 ninesuperior 2079 notelement 2209 notequal 2260 notsubset 2284 "
    "nsuperior 207F ntilde 00F1 nu 03BD numbersign 0023 o 006F oacute 00F3 obreve 014F ocircumflex 00F4 "
    "odieresis 00F6 oe 0153 ogonek 02DB ograve 00F2 ohorn 01A1 ohungarumlaut 0151 omacron 014D omega 03C9 "
    "omega1 03D6 omegatonos 03CE omicron 03BF omicrontonos 03CC one 0031 onedotenleader 2024 "
    "oneeighth 215B onefitted F6DC onehalf 00BD oneinferior 2081 oneoldstyle F731 onequarter 00BC "
    "onesuperior 00B9 onethird 2153 openbullet 25E6 ordfeminine 00AA ordmasculine 00BA orthogonal 221F "
    "oslash 00F8 oslashacute 01FF osuperior F6F0 otilde 00F5 p 0070 paragraph 00B6 parenleft 0028 "
    "parenleftbt F8ED parenleftex F8EC parenleftinferior 208D parenleftsuperior 207D parenlefttp F8EB "
    "parenright 0029 parenrightbt F8F8 parenrightex F8F7 parenrightinferior 208E parenrightsuperior 207E "
    "parenrighttp F8F6 partialdiff 2202 percent 0025 period 002E periodcentered 00B7 2219 "
    "periodinferior F6E7 periodsuperior F6E8 perpendicular 22A5 perthousand 2030 peseta 20A7 phi 03C6 "
    "phi1 03D5 pi 03C0 plus 002B plusminus 00B1 prescription 211E product 220F propersubset 2282 "
    "propersuperset 2283 proportional 221D psi 03C8 q 0071 question 003F questiondown 00BF "
    "questiondownsmall F7BF questionsmall F73F quotedbl 0022 quotedblbase 201E quotedblleft 201C "
    "quotedblright 201D quoteleft 2018 quotereversed 201B quoteright 2019 quotesinglbase 201A "
    "quotesingle 0027 r 0072 racute 0155 radical 221A radicalex F8E5 rcaron 0159 rcommaaccent 0157 "
    "reflexsubset 2286 reflexsuperset 2287 registered 00AE registersans F8E8 registerserif F6DA "
    "revlogicalnot 2310 rho 03C1 ring 02DA rsuperior F6F1 rtblock 2590 rupiah F6DD s 0073 sacute 015B "
    "saraiileftthai F886 saraileftthai F885 saraueeleftthai F888 saraueleftthai F887 scaron 0161 "
    "scedilla 015F scircumflex 015D scommaaccent 0219 second 2033 section 00A7 semicolon 003B seven 0037 "
    "seveneighths 215E seveninferior 2087 sevenoldstyle F737 sevensuperior 2077 shade 2592 sigma 03C3 "
    "sigma1 03C2 similar 223C six 0036 sixinferior 2086 sixoldstyle F736 sixsuperior 2076 slash 002F "
    "smileface 263A space 0020 00A0 spade 2660 ssuperior F6F2 sterling 00A3 suchthat 220B summation 2211 "
    "sun 263C t 0074 tau 03C4 tbar 0167 tcaron 0165 tcommaaccent 0163 thanthakhatlowleftthai F898 "
    "thanthakhatlowrightthai F897 thanthakhatupperleftthai F896 therefore 2234 theta 03B8 theta1 03D1 "
    "thorn 00FE three 0033 threeeighths 215C threeinferior 2083 threeoldstyle F733 threequarters 00BE "
    "threequartersemdash F6DE threesuperior 00B3 tilde 02DC tildecomb 0303 tonos 0384 trademark 2122 "
    "trademarksans F8EA trademarkserif F6DB triagdn 25BC triaglf 25C4 triagrt 25BA triagup 25B2 "
    "tsuperior F6F3 two 0032 twodotenleader 2025 twoinferior 2082 twooldstyle F732 twosuperior 00B2 "
    "twothirds 2154 u 0075 uacute 00FA ubreve 016D ucircumflex 00FB udieresis 00FC ugrave 00F9 uhorn 01B0 "
    "uhungarumlaut 0171 umacron 016B underscore 005F underscoredbl 2017 union 222A universal 2200 "
    "uogonek 0173 upblock 2580 upsilon 03C5 upsilondieresis 03CB upsilondieresistonos 03B0 "
    "upsilontonos 03CD uring 016F utilde 0169 v 0076 w 0077 wacute 1E83 wcircumflex 0175 wdieresis 1E85 "
    "weierstrass 2118 wgrave 1E81 x 0078 xi 03BE y 0079 yacute 00FD ycircumflex 0177 ydieresis 00FF "
    "yen 00A5 ygrave 1EF3 z 007A zacute 017A zcaron 017E zdotaccent 017C zero 0030 zeroinferior 2080 "
    "zerooldstyle F730 zerosuperior 2070 zeta 03B6 ";

// Names that follow one another, behind the code of the first.
constexpr char StandardEncoding[] =
    "32 space exclam quotedbl numbersign dollar percent ampersand quoteright parenleft parenright "
    "asterisk plus comma hyphen period slash zero one two three four five six seven eight nine colon "
    "semicolon less equal greater question at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z "
    "bracketleft backslash bracketright asciicircum underscore quoteleft a b c d e f g h i j k l m n o "
    "p q r s t u v w x y z braceleft bar braceright asciitilde 161 exclamdown cent sterling fraction "
    "yen florin section currency quotesingle quotedblleft guillemotleft guilsinglleft guilsinglright "
    "fi fl 177 endash dagger daggerdbl periodcentered 182 paragraph bullet quotesinglbase quotedblbase "
    "quotedblright guillemotright ellipsis perthousand 191 questiondown 193 grave acute circumflex "
    "tilde macron breve dotaccent dieresis 202 ring cedilla 205 hungarumlaut ogonek caron emdash "
    "225 AE 227 ordfeminine 232 Lslash Oslash OE ordmasculine 241 ae 245 dotlessi 248 lslash oslash oe "
    "germandbls ";

// One name of the table with its values. The name is a view into the text of Names, which lasts as
// long as the program, so rows can be copied and kept without owning any characters. A second code
// of 0 means that the name stands for one character only.
struct Row {
  std::string_view name;
  GlyphCodes codes;
};

// Looks at the first character alone, which is enough to tell the words of both tables apart:
// digits are spelled out in glyph names, as in "one", and names such as H18533 begin with a
// letter. An empty word is no number; ReadNames relies on this when it looks behind the last code
// of the table.
bool IsNumber(std::string_view word) {
  return !word.empty() && word.front() >= '0' && word.front() <= '9';
}

// Reads as many hexadecimal digits as there are at the front, without a 0x, and stops at the first
// other character: "0041" and "0041.alt" both give 0041. Text that starts with no such digit gives
// 0, the value that also stands for "no character" in GlyphCodes.
char16_t ReadHexadecimal(std::string_view text) {
  // Stays 0 if from_chars finds no digits or more than fit, because it leaves the value alone when
  // it fails. So the error code needn't be asked for.
  unsigned long long value = 0;
  // The end is given explicitly, since a view into a longer text has no terminating zero of its
  // own.
  std::from_chars(text.data(), text.data() + text.size(), value, 16);
  return static_cast<char16_t>(value);
}

// Splits Names into rows and keeps their order. Nothing is sorted here, so a new name must go to
// its place in byte order, where capitals come before small letters: A, AE, AEacute, Aacute, and
// later a. A name in the wrong place could be missed by the binary search, and so could its
// neighbours.
std::vector<Row> ReadNames() {
  std::vector<Row> rows;
  std::string_view rest = Names;
  // The loop has no step of its own: at the end of each pass word already holds the next name, or
  // is empty behind the last one.
  for (std::string_view word = TakeWord(rest); !word.empty();) {
    // The first code is taken without a test, so it may begin with a letter, as in "Acute F6C9".
    // The name is stored before the next word is read, as the values in braces are worked out from
    // left to right.
    Row row{word, {ReadHexadecimal(TakeWord(rest)), 0}};
    word = TakeWord(rest);
    // The word behind the first code is either a second code or the next name. "Delta 0394 2206"
    // gives both values, while in "A 0041 AE" the word AE starts a new row. A second code must
    // therefore begin with a digit; one like F6BE would be read as a name and put all rows behind
    // it out of step.
    if (IsNumber(word)) {
      row.codes.second = ReadHexadecimal(word);
      // Only needed behind a second code. Without one, word is the next name already and must not
      // be skipped.
      word = TakeWord(rest);
    }
    rows.push_back(row);
  }
  return rows;
}

// Lays the words of StandardEncoding out by code. A number sets the place of the next name, and
// each name moves on by one: "32 space exclam" puts space at 32 and exclam at 33, and so on up to
// asciitilde at 126. Then 161 leaps over a gap.
std::array<std::string_view, 256> ReadStandardEncoding() {
  // All names start out empty, and codes that the table leaves out stay so, such as 0 to 31, 176
  // and 181. Callers can tell from this that a code has no glyph.
  std::array<std::string_view, 256> names;
  std::string_view rest = StandardEncoding;
  size_t code = 0;
  for (std::string_view word = TakeWord(rest); !word.empty(); word = TakeWord(rest)) {
    if (IsNumber(word)) {
      // Numbers in this table are decimal, unlike those in Names.
      code = static_cast<size_t>(ToInteger(word));
    } else {
      // The place isn't checked against the size of the array. The last run starts at 248 and ends
      // with germandbls at 251; a longer one must not go beyond 255.
      names[code++] = word;
    }
  }
  return names;
}

}  // namespace

// Gives the values of a glyph name, with capitals and small letters kept apart. The table comes
// first, then names that spell out their value. Any other name gives 0 for both values, so a
// caller that uses the first as an index, as DrawComponent does, gets entry 0 for it.
GlyphCodes QORType1Font::sDetermineUnicodeCode(std::string_view name) {
  // Filled once, at the first call, even if several threads arrive together. The vector is left on
  // the heap on purpose: with only a reference as the static, no destructor runs at the end of the
  // program, and lookups still work while other static objects are being destroyed.
  static const auto& rows = *new std::vector<Row>(ReadNames());
  // The glyph for missing characters has no row in the table and gets the underscore as its value.
  if (name == ".notdef") return {u'_', 0};
  // Finds the first row whose name isn't less than the one sought. Both this comparison and the
  // order of the table go by bytes, and they have to agree.
  const auto row = std::lower_bound(rows.begin(), rows.end(), name,
                                    [](const Row& row, std::string_view name) { return row.name < name; });
  // The row found may be a different name, or the end of the table: "Aa" would land on Aacute.
  // Only an equal name counts.
  if (row != rows.end() && row->name == name) return row->codes;
  // Names like uni0416 carry their value in hexadecimal digits behind the prefix, here 0416. This
  // has to come after the table, which has names with the same beginning: union would be read as
  // "on", with no digit in it, and give 0 instead of 222A.
  return {name.starts_with("uni") ? ReadHexadecimal(name.substr(3)) : char16_t{0}, 0};
}

// The name is empty for a code that the encoding leaves free, and DrawComponent treats that as a
// fault in the font. Otherwise it is a view into the text of the table and stays valid, so callers
// may keep it without a copy.
std::string_view GetStandardEncodingName(unsigned char code) {
  // Unlike the rows above, this can be a plain static object: an array of views has nothing to
  // free, so it stays readable to the very end of the program.
  static const std::array<std::string_view, 256> names = ReadStandardEncoding();
  // An unsigned char can't go beyond 255, so each code has its place in the array and no check is
  // needed. Callers with a wider number must test it before they convert it.
  return names[code];
}
