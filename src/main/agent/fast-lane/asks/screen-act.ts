/*
 * Decides whether an ask can be carried out on the front app as it is. `screenActEligible` turns
 * away asks that arrange or close windows, then lets `screenActNamedApp` look for an app after a
 * word such as "in" or "on". An ask that names no app passes; otherwise `canonicalAppGroup`
 * reduces the named app and the front app to keys, which must be equal.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'
import { compactKey, withoutAppSuffix } from '../../names/similarity.ts'

const NAME_MIN = 3

export const GENERIC_APP_TOKENS: ReadonlySet<string> = new Set(
  'app apps application browser window windows page tab tabs file files folder home search settings system start new untitled document notes mail calendar messages terminal word music'.split(
    ' ',
  ),
)
const COMMON_APPS =
  '(?:google )?chrome|safari|firefox|(?:microsoft )?edge|(?:windows )?terminal|finder|explorer|slack|spotify|notes|vscode|visual studio code|cursor|excel|word|powerpoint|outlook|messages|mail|calendar|reminders|calculator'
const COMMON_APP = new RegExp(`^(?:${COMMON_APPS})$`, 'i')
const PLACE_LEAD = String.raw`\b(?:in|on|inside|from)\s+(?:the\s+)?`
const SCREEN_ACT_NAMED_APP_RE = new RegExp(`${PLACE_LEAD}(${COMMON_APPS.replaceAll(' ', '\\s+')})\\b`, 'i')
const WINDOW_TILE_ASK_RE =
  /\b(?:tile|snap|maximi[sz]e|minimi[sz]e|side by side|split screen|(?:arrange|move|resize)\b.{0,40}\bwindows?)\b/i
const WINDOW_CLOSE_ASK_RE = /\bclose\b.{0,40}\bwindows?\b/i
const APP_FAMILIES = new Map(
  Object.entries({
    vscode: 'visualstudiocode',
    code: 'visualstudiocode',
    fileexplorer: 'explorer',
    windowsterminal: 'terminal',
  }),
)

/**
 * Different names of one app must give one key: the keys `vscode` and `code` both become
 * `visualstudiocode`, and `microsoftexcel` becomes `excel`.
 */
function canonicalAppGroup(app: string): string {
  const name = withoutAppSuffix(app)
  const key = compactKey(canonicalBrowserApp(name) || name).replace(/^microsoft/, '')
  return APP_FAMILIES.get(key) ?? key
}

function screenActNamedApp(
  ask: string,
  { front, apps, windows, tabs, sessions }: Situation,
): string | undefined {
  const known = new Set(
    [front.app, ...apps, ...[...windows, ...tabs, ...sessions].map(({ app }) => app)].map(withoutAppSuffix),
  )
  // A generic name counts only if it is also a common app: "Notes" stays, while "Music" is
  // dropped. The pattern ends in a lookahead because `\b` would fail after a name such as
  // "Notepad++".
  const named = [...known]
    .filter(
      (name) =>
        name.length >= NAME_MIN && (!GENERIC_APP_TOKENS.has(name.toLowerCase()) || COMMON_APP.test(name)),
    )
    .find((name) => new RegExp(`${PLACE_LEAD}${escapeRegExp(name)}(?!\\w)`, 'i').test(ask))
  // An app that the situation does not list can still be named. "click Save in Excel" then yields
  // "Excel", which differs from a front app such as Safari.
  return named ?? SCREEN_ACT_NAMED_APP_RE.exec(ask)?.[1]?.replace(/\s+/g, ' ')
}

/** Whether the ask may be carried out on the app in front without a plan. */
export function screenActEligible(ask: string, situation: Situation): boolean {
  if (WINDOW_TILE_ASK_RE.test(ask) || WINDOW_CLOSE_ASK_RE.test(ask)) return false
  const named = screenActNamedApp(ask, situation)
  return !named || canonicalAppGroup(named) === canonicalAppGroup(situation.front.app)
}
