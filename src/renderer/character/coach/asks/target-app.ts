import { COMMON_WORD_APPS } from '../../../../shared/asks/mentions/common-word-apps.ts'
import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'

const APP_NAME_SUFFIX_RE = / (?:app|beta|browser|ce|desktop|pro|studio|v?\d+(?:\.\d+)*)$/i
const APP_NAME_PREFIX_RE = /^(?:adobe|apple|google|microsoft|mozilla) /i

export const isCoachOwnWindow = (name: string): boolean => /^(?:jarn|electron)\b/i.test(name.trim())

export const coachableApps = (installed: readonly string[]): string[] =>
  [...new Set(installed.map((name) => name.trim()))].filter(
    (name) => name.length >= 3 && !isCoachOwnWindow(name),
  )

/** The lower-case names by which an app is known: "Adobe Photoshop 2024" is also "photoshop". */
export function coachAppAliases(app: string): string[] {
  const names = [app.trim().toLowerCase()]
  for (let pass = 0; pass < 3; pass++)
    names.push(names[pass]!.replace(APP_NAME_SUFFIX_RE, '').replace(APP_NAME_PREFIX_RE, ''))
  if (names[0] === 'visual studio code') names.push('vs code', 'vscode')
  return [...new Set(names)].filter((name) => name.length >= 3)
}

function pointedPosition(text: string, alias: string, pointedOnly: boolean): number {
  // "in claude code" names a command-line product, not the app.
  const name = `(?:the )?${escapeRegExp(alias)}${pointedOnly ? '(?! code\\b)' : ''}`
  return text.search(
    new RegExp(
      ` (?:(?:in|inside|with|using) ${name}[ .]|(?:use|open|launch) ${name}(?: $|\\. )|${name} app(?:lication)?\\b)`,
    ),
  )
}

const isCommonWord = (alias: string, app: string) =>
  COMMON_WORD_APPS.has(alias) || COMMON_WORD_APPS.has(app.toLowerCase())

/** The installed app that the ask is about, or an empty string. A mention such as "in Slack" beats a bare name. */
export function coachTargetAppOf(
  ask: string,
  installed: readonly string[],
  { pointedOnly = false } = {},
): string {
  const text = ` ${ask.toLowerCase()} `.replace(/[^\p{L}\p{N}.+-]+/gu, ' ')
  const best = (positionOf: (alias: string, app: string) => number) =>
    coachableApps(installed)
      .flatMap((app) =>
        coachAppAliases(app).map((alias) => ({
          app,
          alias,
          at: positionOf(alias, app),
          // "Work with photos in Slack" is about Slack.
          isCommon: Number(isCommonWord(alias, app)),
        })),
      )
      .filter(({ at }) => at >= 0)
      .sort(
        (a, b) =>
          a.isCommon - b.isCommon ||
          b.alias.length - a.alias.length ||
          a.app.length - b.app.length ||
          a.at - b.at,
      )[0]?.app
  const plainPosition = (alias: string, app: string) =>
    pointedOnly || isCommonWord(alias, app) ? -1 : text.search(new RegExp(` ${escapeRegExp(alias)}[ .]`))
  return best((alias) => pointedPosition(text, alias, pointedOnly)) ?? best(plainPosition) ?? ''
}
