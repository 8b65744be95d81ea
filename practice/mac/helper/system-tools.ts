/*
 * Imitates the command-line tools of macOS for the practice Mac. A call enters through runTool,
 * which looks up the tool's full path in a table and hands the Mac, the arguments and the standard
 * input to one function. That function acts on the Mac's screen, apps or files and returns an exit
 * code with the text of both outputs. Mistaken arguments and expected failures come back as such a
 * result, with a message on the error output, so callers should check the code. Several modules
 * are imported only when a tool first needs them.
 */
import { existsSync } from 'node:fs'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { freemem, totalmem } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type PlistValue, parse as parsePlist } from 'plist'
import { runScript } from '../chromium/screen-page.ts'
import { displayOf } from '../displays.ts'
import { hardwareTools } from '../hardware/tools.ts'
import { processTools } from '../shells/process-tools.ts'
import { xcrun } from '../simulator/simctl.ts'
import { meet } from './accessibility.ts'
import { isIntact, readSignature, sign } from './code-signature.ts'
import type { MacForTools } from './deps.ts'
import { mdfind } from './mdfind.ts'
import { flat } from './sight.ts'

/**
 * What a finished process leaves behind. The code 0 means success.
 */
export interface ToolRun {
  code: number
  stdout: string
  stderr: string
}

type Tool = (mac: MacForTools, args: string[], input: string) => Promise<ToolRun>

const says = (stdout: string): ToolRun => ({ code: 0, stdout, stderr: '' })
/**
 * Adds the final line break itself, so messages are passed without one.
 */
const fails = (stderr: string, code = 1): ToolRun => ({ code, stdout: '', stderr: `${stderr}\n` })

/** Splits arguments into options, some with a value, and the rest. */
function readArguments(args: string[], withValue: string[]) {
  // An option given twice keeps its last value.
  const options = new Map<string, string>()
  const rest: string[] = []
  for (let at = 0; at < args.length; at++) {
    const arg = args[at]!
    // The next argument is consumed as the value even if it starts with a dash: "-o - file" gives
    // "-o" the value "-" and leaves "file" in the rest. A value missing at the end becomes an
    // empty string.
    if (withValue.includes(arg)) options.set(arg, args[++at] ?? '')
    else if (arg.startsWith('-') && arg !== '-') options.set(arg, '')
    else rest.push(arg)
  }
  return { options, rest }
}

/** Opens a web page among the person's tabs without bringing the browser forward. Returns whether it has a window. */
async function openBehind({ screen }: MacForTools, address: string): Promise<boolean> {
  const { windows } = await screen.call('browserState')
  // Private windows are passed over, so the page never lands in one of them.
  const window = windows.find(({ isPrivate }) => !isPrivate)
  if (window) await screen.call('openBrowserTab', { window: window.id, address })
  // False tells the caller that nothing was opened, and the address then takes the ordinary way.
  return window !== undefined
}

const open: Tool = async (mac, args) => {
  // A mail address is looked for before any option is read. It becomes a draft in the practice
  // home, and the run ends there.
  const draft = args.find((arg) => /^mailto:/i.test(arg))
  if (draft) {
    ;(await import('./local-sources/mail-files.ts')).leaveDraft(mac.home, draft)
    return says('')
  }
  // What follows is for the app itself. The practice apps take no arguments.
  const end = args.indexOf('--args')
  const { options, rest } = readArguments(end < 0 ? args : args.slice(0, end), ['-a', '-b'])
  // Files has no selection to show, so it opens the folder.
  if (options.has('-R')) return open(mac, rest.map(dirname), '')
  // A path to an existing bundle names the app to open and is not a document for it.
  const bundle = rest.find((what) => what.endsWith('.app') && existsSync(what))
  // The bundle id wins over the name, and both win over a bundle's path.
  const app = options.get('-b') ?? options.get('-a') ?? bundle
  // If Firefox is not installed, the name goes on to the general case below.
  if (app === 'Firefox' && mac.firefox.isInstalled()) {
    // Firefox gets what follows "--args" when that is present, otherwise the addresses.
    await mac.firefox.open(end < 0 ? rest : args.slice(end + 1))
    if (!options.has('-g')) await mac.screen.call('comeForward', { app })
    return says('')
  }
  if (app !== undefined) {
    // Both "Notes" and "/Applications/Notes.app" become "Notes".
    const name = basename(app, '.app')
    try {
      // The two ways report a missing app differently: openApp throws, while the screen's call
      // returns a false value. Throwing for the second brings both to the same message.
      if (!options.has('-g')) await mac.openApp(name)
      else if (!(await mac.screen.call('openApp', { name, behind: true }))) throw new Error('no such app')
    } catch {
      return fails(`Unable to find an application named “${app}”.`)
    }
  }
  if (app === undefined && rest.length === 0)
    return fails('Usage: open [-g] [-a app] [-b bundle id] [address …]')
  // The targets are opened in order. The first failure ends the run, and those before it stay
  // open.
  for (const what of rest.filter((each) => each !== bundle)) {
    // A scheme at the start, as in "https:" or "jarn:", makes it an address. Anything else must
    // exist as a file and is turned into a file address.
    const isAddress = /^[a-z][\w+.-]*:/i.test(what)
    if (!isAddress && !existsSync(what)) return fails(`The file ${what} does not exist.`)
    // If there is no suitable browser window, the page is opened by openAddress after all.
    if (options.has('-g') && /^https?:/i.test(what) && (await openBehind(mac, what))) continue
    try {
      await mac.openAddress(isAddress ? what : pathToFileURL(what).href)
    } catch {
      return fails(`No application knows how to open ${what}.`)
    }
  }
  return says('')
}

/** Jarn's scripts for the user's own data. */
async function findSourceScript(source: string, isJavaScript: boolean) {
  // A known script is recognised by its exact source text, so the practice Mac runs its own
  // counterpart and does not interpret the script.
  const { SEND_MESSAGE_SCRIPT } = await import('../../../src/helper/macos/local-sources/messages/send.ts')
  if (source === SEND_MESSAGE_SCRIPT)
    return async ({ home }: MacForTools, args: string[]) =>
      (await import('./local-sources/messages-database.ts')).sendMessage(home, args)
  const { NEWEST_MAILS_SCRIPT } = await import('../../../src/helper/macos/local-sources/mail/inbox.ts')
  if (source === NEWEST_MAILS_SCRIPT)
    return async ({ home }: MacForTools, args: string[]) =>
      (await import('./local-sources/mail-app.ts')).printNewestMails(home, args)
  // Any other source needs the JavaScript option and a function named "run" at the start of a
  // line. Undefined makes osascript report an unknown script.
  if (!isJavaScript || !/^function run\(/m.test(source)) return undefined
  const { runAutomationScript } = await import('./local-sources/script-run.ts')
  return (mac: MacForTools, args: string[]) => runAutomationScript(mac, source, args)
}

const osascript: Tool = async (mac, args, input) => {
  const lines: string[] = []
  let at = 0
  let isJavaScript = false
  // Each option is taken to have a value, hence the steps of two. The loop stops at "-", which
  // stands for the standard input, and at "--".
  for (; args[at]?.startsWith('-') && !/^--?$/.test(args[at]!); at += 2) {
    // Several "-e" options are the lines of one script.
    if (args[at] === '-e') lines.push(args[at + 1] ?? '')
    if (args[at] === '-l') isJavaScript = args[at + 1] === 'JavaScript'
  }
  if (args[at] === '--') at++
  // Only without "-e" is the next argument the script's file. Moving past it leaves the script's
  // own arguments: for "- value" the file is "-" and the script gets "value".
  const file = lines.length === 0 ? args[at++] : undefined
  const source =
    lines.length > 0 ? lines.join('\n') : !file || file === '-' ? input : await readFile(file, 'utf8')
  // Jarn's own sources are loaded only once they are needed.
  const { findScript } = await import('./scripts.ts')
  // The general scripts are tried first, and those for the user's own data only if none fits.
  const script = findScript(source) ?? (await findSourceScript(source, isJavaScript))
  if (!script) return fails(`The practice Mac does not know this script: ${source.trim().split('\n')[0]}`)
  try {
    // A script that returns nothing still prints an empty line.
    return says(`${(await script(mac, args.slice(at))) ?? ''}\n`)
  } catch (error) {
    // An error thrown by the script becomes a failed run, so it does not reach the caller as an
    // exception.
    return fails(`execution error: ${(error as Error).message}`)
  }
}

const codesign: Tool = async (_, args) => {
  // These options take a value. Without the list, the identity after "--sign" would be taken for
  // the path.
  const { options, rest } = readArguments(args, ['-s', '--sign', '--entitlements'])
  const has = (pattern: RegExp) => [...options.keys()].some((option) => pattern.test(option))
  const [path] = rest
  // Wrong usage has the code 2, which sets it apart from a failed check with the code 1.
  if (!path || !has(/^(-s|--sign|-v+|--verify|-d\w*|--display)$/)) {
    return fails('Usage: codesign --verify|--display|--sign identity path', 2)
  }
  if (!existsSync(path)) return fails(`${path}: No such file or directory`)
  // Signing comes before the signature is read, since the code may have none yet.
  if (has(/^(-s|--sign)$/)) {
    await sign(path)
    return says('')
  }
  const signature = await readSignature(path)
  if (!signature) return fails(`${path}: code object is not signed at all`)
  // Anything but a request to describe the code is a check, so "-v" alone verifies.
  if (!has(/^(-d|--display)/)) {
    const intact = await isIntact(path, signature)
    return intact ? says('') : fails(`${path}: invalid signature (the code has been changed)`)
  }
  // The real tool describes code on its error output.
  const lines = [
    `Executable=${path}`,
    `Identifier=${signature.identifier}`,
    `CDHash=${signature.digest.slice(0, 40)}`,
  ]
  // The run succeeds although its text is on the error output.
  return { ...says(''), stderr: `${lines.join('\n')}\n` }
}

/**
 * Dates and data are objects too, so they are handled before the general case. A date loses empty
 * milliseconds: 08:00:00.000Z becomes 08:00:00Z. An array gives its length and a dictionary its
 * keys, one on each line.
 */
function rawText(value: PlistValue): string {
  if (value instanceof Date) return value.toISOString().replace('.000', '')
  if (value instanceof Uint8Array) return Buffer.from(value).toString('base64')
  if (Array.isArray(value)) return String(value.length)
  return value && typeof value === 'object' ? Object.keys(value).join('\n') : String(value)
}

function jsonText(value: PlistValue): string {
  // JSON.stringify turns a date into text before it calls this function. The original value is
  // still found on "this", which is why an arrow function would not do.
  return JSON.stringify(value, function (this: Record<string, unknown>, key) {
    const part = this[key]
    if (part instanceof Date || part instanceof Uint8Array)
      throw new Error('dates and data have no JSON form')
    return part
  })
}

const plutil: Tool = async (_, args, input) => {
  const [action, ...after] = args
  // Only "-extract" has a key path, and it stands before the format. The order of the two shifts
  // follows the order of the arguments.
  const keyPath = action === '-extract' ? after.shift() : undefined
  const format = after.shift()
  const { options, rest } = readArguments(after, ['-o'])
  const [path] = rest
  // Raw text goes to the standard output by default. The other formats need an explicit target and
  // otherwise end in the usage message.
  const target = options.get('-o') ?? (format === 'raw' ? '-' : undefined)
  if (
    !/^-(convert|extract)$/.test(action ?? '') ||
    !path ||
    !target ||
    !/^(json|xml1|raw)$/.test(format ?? '')
  ) {
    return fails('Usage: plutil -convert json|xml1 -o - file, or plutil -extract key json|raw -o - file')
  }
  try {
    const xml = path === '-' ? input : await readFile(path, 'utf8')
    let value = parsePlist(xml)
    // Walks down one key at a time. For "Links.1.Name" it goes to the array, then to its second
    // entry, then to the name. An array's index works as a key because it is an own property.
    for (const key of keyPath?.split('.') ?? []) {
      const within = value as { [key: string]: PlistValue }
      // The own-property check keeps inherited names such as "constructor" from counting as keys.
      if (typeof value !== 'object' || !Object.hasOwn(within, key)) {
        return fails(`${path}: Could not extract value, error: No value at that key path: ${keyPath}`)
      }
      value = within[key]!
    }
    // For xml1 the source text is passed on unchanged, so it cannot show an extracted part.
    if (format === 'xml1' && keyPath) return fails('plutil can extract as json or raw only')
    const text = format === 'raw' ? `${rawText(value)}\n` : format === 'json' ? jsonText(value) : xml
    if (target === '-') return says(text)
    await writeFile(target, text)
    return says('')
  } catch (error) {
    // Covers a file that cannot be read or written, a malformed list and a value without a JSON
    // form.
    return fails(`${path}: ${(error as Error).message}`)
  }
}

/** Only the form that makes a PNG of a given size: `-s format png -Z SIZE FILE --out TARGET`. */
const sips: Tool = async (_, args) => {
  // "-s" takes the word "format" as its value, so "png" and the file are what remains.
  const { options, rest } = readArguments(args, ['-s', '-Z', '--out'])
  const [format, file] = rest
  // A missing size becomes NaN, which is refused below just like 0.
  const [size, target] = [Number(options.get('-Z')), options.get('--out')]
  if (format !== 'png' || !file || !target || !size)
    return fails('Usage: sips -s format png -Z size file --out file')
  const { default: sharp } = await import('sharp')
  try {
    // The size limits both sides and the proportions stay: 400 by 200 with the size 100 becomes
    // 100 by 50.
    await sharp(file).resize(size, size, { fit: 'inside' }).png().toFile(target)
    return says('')
  } catch (error) {
    return fails(`${file}: ${(error as Error).message}`)
  }
}

const swVers: Tool = async (mac, args) => {
  const facts = { ProductName: 'macOS', ProductVersion: mac.state().systemVersion, BuildVersion: 'practice' }
  // Accepts one dash or two and ignores case, so "--productVersion" and "-productversion" ask for
  // the same fact.
  const asked = args[0]?.replace(/^-+/, '').toLowerCase()
  if (!asked)
    return says(
      Object.entries(facts)
        .map(([name, value]) => `${name}:\t\t${value}\n`)
        .join(''),
    )
  const found = Object.entries(facts).find(([name]) => name.toLowerCase() === asked)
  return found ? says(`${found[1]}\n`) : fails(`sw_vers does not know ${args[0]}`)
}

const lsappinfo: Tool = async ({ sight }, [action]) => {
  if (action !== 'visibleProcessList') return fails('Usage: lsappinfo visibleProcessList')
  const windows = await sight.windows()
  // The set names an app once however many windows it shows, and keeps the order in which the apps
  // first appear.
  const names = new Set(windows.filter(({ shown, alert }) => shown && !alert).map(({ app }) => app.shownName))
  // The app that was used last comes first.
  const processes = [...names].map((name, at) => `ASN:0x0-0x${at + 1}001-"${name.replaceAll(' ', '_')}":`)
  return says(`${processes.join(' ')}\n`)
}

const defaults: Tool = async ({ devtools, screen }, args) => {
  const [action, domain = '', key] = args
  if (action !== 'read' || !key) return fails('Usage: defaults read domain key')
  // Runs within the page of the screen. A scheme set on the root element decides, and the
  // browser's preference counts only when neither light nor dark is set.
  const look = `(({ colorScheme }) =>
    colorScheme === 'dark' || (colorScheme !== 'light' && matchMedia('(prefers-color-scheme: dark)').matches)
  )(document.documentElement.style)`
  const asksLook = /^(-g|-globalDomain|NSGlobalDomain)$/.test(domain) && key === 'AppleInterfaceStyle'
  // As on a real Mac, the key is there only while the look is dark.
  if (asksLook && (await runScript(devtools, screen.session, look))) return says('Dark\n')
  // A light look ends here too, with the same message as an unknown key.
  return fails(`The domain/default pair of (${domain}, ${key}) does not exist`)
}

/** Only the form that pictures one window: `-l ID FILE`. */
const screencapture: Tool = async ({ pictures, sight, state }, args) => {
  const { options, rest } = readArguments(args, ['-t', '-l'])
  const window = (await sight.windows()).find(({ id }) => id === Number(options.get('-l')))
  const { displays, permissions } = state()
  // An unknown window, a missing file name and a missing permission share one message. A missing
  // id becomes NaN and matches no window.
  if (!window || !rest[0] || permissions.screen !== 'granted')
    return fails('could not create image from window')
  const { bounds } = displayOf(displays, window.bounds)
  // The part of the window that lies on its display.
  const { x: left, y: top, w: width, h: height } = flat(meet(bounds, window.bounds))
  const { default: sharp } = await import('sharp')
  const picture = Buffer.from(await pictures.withoutProtected(bounds, { window: window.id }), 'base64')
  // The picture has the window's full size, also when a part of it is off the screen.
  const { x, y, w, h } = flat(window.bounds)
  // The margins make up for what was cut off. If the window starts at -20 with a width of 100 and
  // the visible part at 0 with a width of 80, the left margin is 20 and the right one 0.
  const margins = { left: left - x, top: top - y, right: x + w - left - width, bottom: y + h - top - height }
  await sharp(picture)
    .extract({ left: left - bounds.x, top, width, height })
    .extend(margins)
    .png()
    .toFile(rest[0])
  return says('')
}

/** The machine's own /usr/bin/git stands for Apple's, so the root is the developer folder. */
const xcodeSelect: Tool = async (_, [option]) =>
  option === '-p' || option === '--print-path' ? says('/\n') : fails('Usage: xcode-select -p', 2)

const sysctl: Tool = async (_, args) => {
  const values: Record<string, number> = {
    'kern.memorystatus_vm_pressure_level': 1,
    'kern.memorystatus_level': Math.round((100 * freemem()) / totalmem()),
    'hw.memsize': totalmem(),
  }
  const names = readArguments(args, []).rest
  // The names are checked before anything is printed, so one unknown name fails the whole call.
  const unknown = names.find((name) => !Object.hasOwn(values, name))
  if (unknown) return fails(`sysctl: unknown oid '${unknown}'`)
  // "-n" leaves out the names and prints bare values.
  return says(names.map((name) => `${args.includes('-n') ? '' : `${name}: `}${values[name]}\n`).join(''))
}

/** Lists a folder. Without access to the Documents folder its list waits for the person's answer. */
const ls: Tool = async (mac, args) => {
  const folder = args.at(-1) ?? mac.home
  // The slash on both sides makes the folder itself match, but not a neighbour such as
  // "Documents2".
  const isGuarded = `${folder}/`.startsWith(`${join(mac.home, 'Documents')}/`)
  if (isGuarded && (await mac.askPermission('documents')) !== 'granted')
    return fails(`ls: ${folder}: Operation not permitted`)
  // Any failure to read the folder is reported as a missing one.
  const names = await readdir(folder).catch(() => null)
  return names
    ? says(names.map((name) => `${name}\n`).join(''))
    : fails(`ls: ${folder}: No such file or directory`)
}

/** Runs one of the system's tools, named by its full path. */
export async function runTool(
  mac: MacForTools,
  { tool, args, input }: { tool: string; args: string[]; input: string },
): Promise<ToolRun> {
  // The own-property check keeps names inherited from Object.prototype from being run as tools.
  const run = Object.hasOwn(systemTools, tool) ? systemTools[tool] : undefined
  return run ? run(mac, args, input) : fails(`${tool}: the practice Mac has no such tool`, 127)
}

/**
 * An entry written here replaces one with the same path from the two spread tables.
 */
export const systemTools: Record<string, Tool> = {
  ...processTools,
  ...hardwareTools,
  '/usr/bin/pmset': async (mac, args) => (await import('./music.ts')).pmset(mac, args),
  '/bin/ls': ls,
  '/usr/bin/mdfind': ({ home }, args) => mdfind(home, args),
  '/usr/bin/open': open,
  '/usr/bin/osascript': osascript,
  '/usr/bin/codesign': codesign,
  '/usr/bin/plutil': plutil,
  '/usr/bin/sips': sips,
  '/usr/bin/sw_vers': swVers,
  '/usr/bin/lsappinfo': lsappinfo,
  '/usr/bin/defaults': defaults,
  '/usr/bin/xcode-select': xcodeSelect,
  '/usr/bin/xcrun': xcrun,
  '/usr/sbin/sysctl': sysctl,
  '/usr/sbin/screencapture': screencapture,
}
