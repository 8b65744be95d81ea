import { names } from '../shell/word.ts'

/** Programs that write no file and start no other program, whatever their arguments. */
export const READERS =
  names(`cat head tail wc ls dir stat du df grep egrep fgrep cut tr nl tac rev paste column comm cmp diff
  fold od hexdump strings md5 md5sum shasum sha1sum sha256sum cksum readlink realpath which whereis type id whoami groups
  who w uname uptime sw_vers nproc free vm_stat pgrep lsof netstat ping dig nslookup host traceroute mdfind mdls
  system_profiler cal locale tty tasklist where`)

/** Programs that do not even read the files that their arguments may name. */
export const INERT = names('# : true false echo pwd sleep seq basename dirname clear exit wait')
