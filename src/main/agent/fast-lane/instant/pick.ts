import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { APP_ALIASES } from '../../../../shared/asks/mentions/apps.ts'
import { isWebLink } from '../../../../shared/loop/plan/ids.ts'
import { type WirePlan, type WireStep, wirePlan, wireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'
import { namedLink } from '../asks/named-link.ts'
import {
  candidatesOf,
  type InstantCandidate,
  type InstantInputs,
  installedAppNames,
  type OpenAct,
  runningAppNames,
} from './candidates.ts'
import { actOf, decideInstantDestination, type InstantGroup, isExact, rank } from './destination.ts'
import { clearWinner, nameScore } from './name-score.ts'
import { parseTerminalAsk, type TerminalAct } from './terminal-ask.ts'
import { parseTileAsk, resolveOpenWindow } from './window-asks.ts'
import { askWords, DEICTIC_WORDS, NOT_A_NAME, nameWords, opensClauseOrQuestion } from './words.ts'

const SAID_MAX = 120
const TARGET_WORDS_MAX = 6
const VIA_FLOOR = 0.9
const READING_MAX = 300
/** A path, an address or a list names something more exact than its words show. */
const NOT_A_PLAIN_NAME = /[/\\~@:;,"]|\w\.\w/
const OPEN_ASK =
  /^(?:open(?: up)?|launch|(?:switch|go)(?: back| over)? to|(?:bring|pull) up|focus) (?<what>.+?)(?: (?:in|with) (?<via>.+?))?(?: for me)?$/
const EDITOR_WORDS = /^(?:code )?(?:editor|ide)$/
const KINDS = new Map(
  Object.entries({
    app: 'app',
    application: 'app',
    window: 'window',
    tab: 'tab',
    site: 'site',
    website: 'site',
    page: 'site',
    folder: 'folder',
    project: 'folder',
    terminal: 'terminal',
    session: 'terminal',
  }),
)

export interface InstantPick {
  act: OpenAct | TerminalAct
  label: string
}

/** Places and modes of the page or app in front, which the title of another tab may name too. */
const NEARBY = wordSet(
  `back bottom cart checkout dark end first home light login main mode next profile results search second settings
  sleep third top`,
)
/** Words that more often mean something else than the app whose name they are a part of. */
const NO_APP = wordSet('bluetooth browser editor file')
/** With an article before it, such a word rarely means the app of that name: "pull up the numbers". */
const THING_APPS = wordSet('cursor numbers pages preview screenshot signal things tips')

const withoutArticles = (text: string): string[] => nameWords(text).filter((word) => !NOT_A_NAME.has(word))

/** The app named after "in" or "with". */
function viaApp(words: readonly string[], { sit, installed, world }: InstantInputs): string | null {
  if (EDITOR_WORDS.test(words.join(' '))) return world.editor ?? null
  if (words.every((word) => NO_APP.has(word))) return null
  const pool = new Set([...runningAppNames(sit), ...installedAppNames(installed)])
  return (
    clearWinner(
      [...pool].map((name) => ({ name, score: nameScore(words, name) })),
      VIA_FLOOR,
    )?.name ?? null
  )
}

/** "The note" and "the ticket" are things, and "Notes" and "Ticket Viewer" are only spelled much like them. */
function meansThing(what: string, [word = '', ...others]: string[], dest: InstantGroup): boolean {
  if (others.length > 0 || !/^(?:app:|folder:~)/.test(dest.group)) return false
  const hasArticle = NOT_A_NAME.has(what.split(' ')[0]!)
  return isExact(dest) ? hasArticle && THING_APPS.has(word) : hasArticle || NO_APP.has(word)
}

function destinationOf(
  what: string,
  words: string[],
  isNew: boolean,
  inputs: InstantInputs,
): InstantCandidate | null {
  const candidates = candidatesOf(inputs)
  function decide(target: string[], kinds: string[]) {
    const said = target.join(' ')
    const named = Object.hasOwn(APP_ALIASES, said) ? nameWords(APP_ALIASES[said]!) : target
    const decision = decideInstantDestination(rank(candidates, named, kinds))
    return 'dest' in decision ? decision.dest : null
  }
  const kind = words.length > 1 ? KINDS.get(words.at(-1)!) : undefined
  // "A new note" is something to create, not a window.
  if (isNew && kind !== 'window' && kind !== 'tab') return null
  const whole = decide(words, [])
  // The last word may belong to the name, as in "Windows Terminal".
  const dest = kind && !(whole && isExact(whole)) ? decide(words.slice(0, -1), [kind]) : whole
  if (!dest || meansThing(what, words, dest)) return null
  const found = actOf(dest)
  const isNearby = words.every((word) => NEARBY.has(word) || KINDS.has(word) || /^\d+$/.test(word))
  // "The pull request" is one of those that the tab "Pull requests" lists.
  const isOneOfThem =
    NOT_A_NAME.has(what.split(' ')[0]!) &&
    words.some((word) => !KINDS.has(word) && nameWords(found.label).includes(`${word}s`))
  return found.source === 'tab' && (isNearby || isOneOfThem) ? null : found
}

function pickOpen(words: string[], inputs: InstantInputs): InstantPick | null {
  const { what, via } = OPEN_ASK.exec(words.join(' '))?.groups ?? {}
  if (!what || words.some((word) => opensClauseOrQuestion(word) || DEICTIC_WORDS.has(word))) return null
  const named = withoutArticles(what)
  // "The app" names none, though "App Store" begins like it. Terminal is an app of its own.
  if (named.length === 1 && KINDS.has(named[0]!) && KINDS.get(named[0]!) !== 'terminal') return null
  const isNew = named[0] === 'new' || named[0] === 'another'
  const found =
    named.length <= TARGET_WORDS_MAX && destinationOf(what, named.slice(isNew ? 1 : 0), isNew, inputs)
  if (!found) return null
  const { source, act } = found
  const isTab = source === 'tab'
  // By the tab's id, the open tool finds the full address: the Situation's is masked.
  if (isTab && (isNew || via) && !inputs.sit.tabs.find(({ id }) => id === act.target)?.url) return null
  const app = via ? viaApp(withoutArticles(via), inputs) : act.app
  if (app === null) return null
  const takesIt = source === 'folder' || ((isTab || isWebLink(act.target)) && canonicalBrowserApp(app ?? ''))
  if (via && !takesIt) return null
  return { label: found.label, act: { ...act, app, ...(isNew && { new: true }) } }
}

/** Decides without a model what an ask opens or places; null when it is not that simple or not certain. */
export function instantPick(said: string, inputs: InstantInputs): InstantPick | null {
  const link = namedLink(said)
  if (link?.openOnly) return { label: 'the link', act: { kind: 'open', target: link.url } }
  const text = stripRequestWords(said)
  if (said.length > SAID_MAX || said.trim().includes('\n') || NOT_A_PLAIN_NAME.test(text)) return null
  const words = askWords(text)
  const terminal = parseTerminalAsk(words, inputs)
  if (terminal) return { label: `terminal${terminal.cwd ? ` in ${terminal.cwd}` : ''}`, act: terminal }
  const tile = parseTileAsk(words)
  if (!tile) return pickOpen(words, inputs)
  const window = resolveOpenWindow(tile.target, inputs.sit)
  return (
    window && {
      label: `${window.app} ${tile.placement}`,
      act: { kind: 'open', target: window.id, tile: tile.placement },
    }
  )
}

function stepOf(act: OpenAct | TerminalAct): WireStep {
  if (act.kind === 'terminal') {
    const input = JSON.stringify({ agent: 'shell', ...(act.cwd && { cwd: act.cwd }), new: true })
    return wireStep({ id: 's1', tool: 'session', action: 'start', input, effect: 'change' })
  }
  const { target, kind: tool, ...input } = act
  return wireStep({
    id: 's1',
    tool,
    target,
    input: JSON.stringify(presentFields({ ...input, mustTile: !!input.tile })),
  })
}

export function instantPlan({ label, act }: InstantPick): WirePlan {
  return wirePlan({
    reading: `instant: ${label}`.slice(0, READING_MAX),
    why: 'instant open: one step, no model',
    steps: [stepOf(act)],
  })
}
