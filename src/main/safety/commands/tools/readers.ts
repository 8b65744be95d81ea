import { rulesFor } from '../context.ts'
import { names } from '../shell/word.ts'
import { dashWords, reads } from './table.ts'

export const SHELLS = names('sh bash zsh dash ksh')

/** Programs that write no file and start no other program, whatever their arguments. */
export const READERS =
  names(`cat head tail wc ls dir stat du df grep egrep fgrep zgrep cut tr nl tac rev paste column comm cmp diff join
  fold fmt expand unexpand pr od hexdump strings md5 md5sum sum cksum b2sum shasum sha1sum sha224sum sha256sum sha384sum
  sha512sum readlink realpath which whereis type id whoami groups who w last uname uptime sw_vers nproc free vm_stat
  vmstat iostat pgrep pstree netstat system_profiler ioreg cal ncal locale tty tasklist where lscpu lsblk lsusb lspci
  lsmod zcat gzcat bzcat xzcat zstdcat lz4cat tsort numfmt factor getconf eza exa lsd size mdfind bc tldr`)

/** Readers that tell only about files, such as their size, and print none of their text. */
export const COUNTERS =
  names(`wc ls dir stat du df file md5 md5sum sum cksum b2sum shasum sha1sum sha256sum sha512sum
  readlink realpath mdls basename dirname echo`)

/** Programs that do not even read the files that their arguments may name. */
export const INERT = names('# : true false echo pwd sleep seq basename dirname clear exit wait expr tput yes')

/** Readers of which some options write a file, start a program or send something. */
export const READER_RULES = rulesFor({
  'less more zless': reads('-eEfFgGiIJmMnNqQrRsSwWXx= -# --chop-long-lines --RAW-CONTROL-CHARS', {
    match: /^(?:[^+]|\+(?:[FG]|\d+|\/.*)$)/,
  }),
  'xcpretty xcbeautify': reads('-sctq --simple --color --no-color --test --quiet --quieter --is-ci'),
  man: reads('-afkwK', { match: /^[\w.+:-]+$/ }),
  'bat batcat': reads(
    '-npAPfr=l=H= --plain --number --paging= --style= --color= --language= --line-range= --theme= --decorations= --wrap=',
  ),
  lsof: reads('-abClnNoOPRtUvVXp=c=u=g=d= -i* -ti* -F* -s* -T*'),
  ss: reads('-HnraltupemoisSbxw46dz --listening --tcp --udp --processes --numeric --all --summary'),
  tree: reads(
    '-adfilpsughDFQNrtcvUCnAxJXL=P=I=o> --dirsfirst --filelimit= --noreport --gitignore --prune --du --si',
  ),
  'base64 base32': reads('-dDi=w=b=o> --decode --wrap= --input= --output> --ignore-garbage'),
  file: reads('-bikLhNrsz0 --brief --mime --mime-type --mime-encoding --dereference'),
  dmesg: reads('-TLkuxrtl=f= --level= --since= --until= --ctime'),
  journalctl: reads(
    '-abefkmnqrxu=n=p=S=U=o=t=g= --no-pager --since= --until= --unit= --user --lines= --follow --boot? --output= --grep= --priority= --reverse --disk-usage --list-boots',
  ),
  // With an option, it starts another program.
  arch: reads(),
  memory_pressure: reads('-Q'),
  nm: reads(
    '-agnoprujUmPACDSvxt= --demangle? --dynamic --extern-only --defined-only --undefined-only --print-size --size-sort',
  ),
  lipo: reads(dashWords('-info -archs -detailed_info')),
  mdls: reads(dashWords('-name= -raw -nullMarker=')),
  otool: reads(dashWords('-L -l -h -f -a -D -tV -t -v -V')),
})
