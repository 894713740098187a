# Of the headers given, prints the names that hosts, drivers and files rely on and that are no longer declared: a
# class with its members, in its own header or one of its bases', or a function in any.
{
  sub("//.*", "")
  count = split($0, word, /[^A-Za-z0-9_]+/)
  for (i = 1; i <= count; ++i) {
    somewhere[word[i]]
    in_file[FILENAME, word[i]]
  }
}
FNR == 1 { head = "" }
head == "" && /^ *(template *<.*> *)?(class|struct|enum|union) / { head = " " }
head != "" {
  head = head $0 " "
  if (!match(head, /[{;]/)) next
  if (substr(head, RSTART, 1) == "{") {  # "class QOR_EXPORT Name : public Base {"
    head = substr(head, 1, RSTART - 1)
    sub(/^ *(template *<.*> *)?(class|struct|enum class|enum|union) +(QOR_EXPORT +)?/, "", head)
    count = split(head, word, /[^A-Za-z0-9_]+/)
    files[word[1]] = files[word[1]] " " FILENAME
    for (i = 2; i <= count; ++i) bases[word[1]] = bases[word[1]] " " word[i]
  }
  head = ""
}
function has(class, member,   all, count, i) {
  if (!(class in files) || class in asked) return 0
  asked[class]
  count = split(files[class], all, " ")
  for (i = 1; i <= count; ++i) if ((all[i], member) in in_file) return 1
  count = split(bases[class], all, " ")
  for (i = 1; i <= count; ++i) if (has(all[i], member)) return 1
  return 0
}
END {
  while ((getline line <"Tests/house/fixed-names.txt") > 0) {
    count = split(line, word, /[: ]+/)
    for (i = 1; i <= count; ++i) {
      split("", asked)
      if (word[i] != "" && !(word[1] in files ? has(word[1], word[i]) : word[i] in somewhere))
        print "others rely on " word[1] (i > 1 ? "::" word[i] : "") ", which its header no longer declares"
    }
  }
}
