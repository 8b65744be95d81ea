import { hasVerbHead } from '../../../shared/asks/verbs.ts'
import { normalizeCombo } from '../../../shared/desktop/keys.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { APP_ALIASES } from '../apps/app-mention-words.ts'

interface App {
  name: string
  bundle: string
}

/** What to do instead of pressing a blocked chord. */
export type ChordPlan = { kind: 'quit-app'; app: string; bundle: string } | { kind: 'remap'; combo: 'cmd+w' }

interface BlockedChordContext {
  /** What the user asked for. */
  ask: string
  front: App
  runOpenedFrontWindow: boolean
}

const REFUSES_QUIT =
  /\b(?:don't|dont|not|never|without|rather than)\s+(?:(?:want|need|have)\s+(?:you\s+)?to\s+)?(?:quit|exit|close|kill)\b/
const QUIT_VERB = /\b(?:quit|exit|close|kill)\s+/g
/** Between the names of a list, as in "quit Notes, Mail and Safari". */
const LIST_BREAK = /\s*,\s*(?:and\s+)?|\s+and\s+/
const QUITS_ALL =
  /(?<!\b(?:i|we) )\b(?:quit|exit|close|kill)\s+(?:all|every)\s+(?:(?:of|my|the|open|running)\s+)*(?:apps?|applications?|programs?)\b(?!.*\b(?:but|not|except|excluding|besides|without|other than|apart from|keep|leave)\b)/
const QUITS_IT = /\b(?:quit|exit)\s+(?:it|this|that|the app|this app|the application)\b/
const CLAUSE_END =
  /^(?:\s+(?:app|application))?(?:\s+(?:completely|entirely|fully))?(?:\s*(?:$|[.,!?;:])|\s+(?:and|then|now|please|too|for me|right now|as well|so|because|before|after)\b)/

/** "Google Chrome" is "Chrome" to its user. */
function namesOf(appName: string): string[] {
  const names = new Set([appName, normText(appName)])
  for (const [alias, name] of Object.entries(APP_ALIASES)) if (names.has(name)) names.add(alias)
  return [...names].filter(Boolean)
}

/** Whether the user asks to quit the application. */
export function askQuitsApp(ask: string, appName: string): boolean {
  const said = ask.toLowerCase().replace(/[‘’]/g, "'")
  const name = appName.trim().toLowerCase()
  if (!name || REFUSES_QUIT.test(said)) return false
  const named = [...said.matchAll(QUIT_VERB)].some((verb) => {
    const [clause = ''] = said.slice(verb.index + verb[0].length).split(/(?<=[.!?;:])\s/, 1)
    const listed = clause.split(LIST_BREAK)
    // "Quit Slack, then open Mail and Safari", "close the tabs in Chrome and Safari"
    const next = listed.findIndex((what) => /^then\b|\b(?:in|of|on|with)\b/.test(what) || hasVerbHead(what))
    return listed
      .slice(0, next < 0 ? undefined : next)
      .flatMap((what) => [what, what.replace(/^the\s+/, '')])
      .some((what) =>
        namesOf(name).some((each) => what.startsWith(each) && CLAUSE_END.test(what.slice(each.length))),
      )
  })
  const all = QUITS_ALL.exec(said)
  const quitsAll = all !== null && CLAUSE_END.test(said.slice(all.index + all[0].length))
  return named || quitsAll || QUITS_IT.test(said)
}

/** Returns the replacement for the blocked "cmd+q", or undefined when it stays refused. */
export function blockedChordPlan(combo: string, context: BlockedChordContext): ChordPlan | undefined {
  if (normalizeCombo(combo)?.signature !== 'cmd+q') return undefined
  const { ask, front, runOpenedFrontWindow } = context
  if (askQuitsApp(ask, front.name)) return { kind: 'quit-app', app: front.name, bundle: front.bundle }
  if (/\b(?:quit|exit)\b/i.test(ask)) return undefined
  return runOpenedFrontWindow ? { kind: 'remap', combo: 'cmd+w' } : undefined
}

interface ListedWindow {
  /** 0 when it isn't known. */
  id: number
  app: string
  bundle?: string
  onScreen?: boolean
  /** 0 for the front-most. */
  z?: number
}

/** Whether the front window of the application wasn't there yet when the run started. */
export function frontWindowOpenedByRun(
  windows: readonly ListedWindow[],
  front: App,
  startIds: ReadonlySet<number>,
): boolean {
  if (startIds.size === 0 || !front.name) return false
  const same = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()
  const [top] = windows
    .filter(({ app, bundle, onScreen }) => {
      if (onScreen === false) return false
      return front.bundle && bundle ? same(bundle, front.bundle) : same(app, front.name)
    })
    .sort((one, other) => (one.z ?? 0) - (other.z ?? 0))
  return Boolean(top?.id) && !startIds.has(top!.id)
}
