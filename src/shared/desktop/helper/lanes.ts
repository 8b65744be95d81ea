import type { CommandWord } from './commands.ts'
import type { AxRpcRequest, Lane } from './daemon.ts'

/** Input and heavy reads run one at a time. */
export const isInTurn = (lane: Lane): boolean => lane === 1 || lane === 3

/** The commands that a persistent helper serves, with their lanes. Any other runs in its own process. */
const AX_SERVED_COMMANDS: { readonly [Word in CommandWord]?: Lane } = {
  apptabs: 0,
  audiomute: 0,
  audiovol: 0,
  desktopstate: 0,
  displays: 0,
  focused: 0,
  frontapp: 0,
  frontwindow: 0,
  hittest: 0,
  lastinput: 0,
  meeting: 0,
  pbstate: 0,
  runningapps: 0,
  selection: 0,
  sysmodal: 0,
  terminaltext: 0,
  url: 0,

  axsemantic: 1,
  clickat: 1,
  closewindow: 1,
  dialogfile: 1,
  hold_key: 1,
  keys: 1,
  leavefullscreen: 1,
  left_click_drag: 1,
  modifier_click: 1,
  mouse_down: 1,
  mouse_move: 1,
  mouse_up: 1,
  movewindow: 1,
  pressat: 1,
  raise: 1,
  raisewindow: 1,
  scrollat: 1,
  scrollby: 1,
  typeat: 1,
  typefocus: 1,
  typeraw: 1,
  windowstate: 1,

  axfind: 3,
  browserurls: 3,
  dump: 3,
  listwindows: 3,
  ocr: 3,
  textmarkers: 3,
  windows: 3,
}

/** Queued input that a stop drops. Button releases are excluded, because a button must never stay down. */
const AX_INPUT_COMMANDS: ReadonlySet<string> = new Set<CommandWord>([
  'axsemantic',
  'clickat',
  'hold_key',
  'keys',
  'left_click_drag',
  'modifier_click',
  'mouse_down',
  'mouse_move',
  'pressat',
  'scrollat',
  'scrollby',
  'typeat',
  'typefocus',
  'typeraw',
])

export const isInputCommand = (word: string): boolean => AX_INPUT_COMMANDS.has(word)

/** Returns undefined for a command that a persistent helper does not serve. */
export const laneForAxCommand = (word: string): Lane | undefined =>
  Object.hasOwn(AX_SERVED_COMMANDS, word) ? AX_SERVED_COMMANDS[word as CommandWord] : undefined

/** A command line as the daemon's request. */
export function mapCliArgsToRpc(
  args: readonly string[],
): Pick<AxRpcRequest, 'lane' | 'method' | 'params'> | null {
  const word = args[0] ?? ''
  const lane = laneForAxCommand(word)
  return lane === undefined ? null : { lane, method: word as CommandWord, params: { args } }
}
