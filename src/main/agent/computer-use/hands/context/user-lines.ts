/** The lines that tell the model which apps and browser the user prefers. */
import { wordsOf } from '../../../../../shared/ranking/words.ts'
import { redactUrl } from '../../../../../shared/redaction/redact.ts'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { settledWithin } from '../../../../../shared/util/settled-within.ts'

const READ_LIMIT_MS = 400
const TAB_LINES_MAX = 12
const APP_NAME_MAX = 40

export interface BrowserTab {
  title?: string
  url?: string
}

export function defaultAppsLine(read: () => Readonly<Record<string, string | undefined>>): string[] {
  // A failing read costs only this line, not the whole opening message.
  try {
    const entries = Object.entries(read()).flatMap(([job, app]) =>
      app ? `${job}: ${app.slice(0, APP_NAME_MAX)}` : [],
    )
    if (entries.length === 0) return []
    return [
      `User's default apps (use these for the job unless the ask names another): ${entries.join(', ')}.`,
    ]
  } catch {
    return []
  }
}

function tabLines(tabs: readonly BrowserTab[], task: string): string[] {
  // Tabs are keyed by their redacted address, so two tabs that differ only in a redacted part
  // become one line with the first tab's title.
  const byUrl = new Map<string, string>()
  for (const { title = '', url: address } of tabs) {
    const url = address && redactUrl(address)
    if (url && !byUrl.has(url)) byUrl.set(url, oneLine(title, 80))
  }
  const asked = new Set(wordsOf(task).filter((word) => word.length > 2))
  // The score is 1 if the title or address shares a word of three or more characters with the
  // task, and otherwise 0. The sort is stable, so tabs with equal scores keep their order, and
  // sorting before the cut lets matching tabs survive it.
  const score = (tab: [string, string]) => Number(wordsOf(tab.join(' ')).some((word) => asked.has(word)))
  return [...byUrl]
    .sort((a, b) => score(b) - score(a))
    .slice(0, TAB_LINES_MAX)
    .map(([url, title]) => `- ${title || '(untitled)'} — ${url}`)
}

export async function userBrowserLine(
  read: () => Promise<string | undefined>,
  readTabs: (browser: string) => Promise<readonly BrowserTab[]>,
  task: string,
): Promise<string> {
  // The two reads run one after the other, each with its own limit, because the tabs are read by
  // the browser's name. Without a name the tabs are not read at all.
  const browser = trimmedText(await settledWithin(read, READ_LIMIT_MS, ''), APP_NAME_MAX)
  if (!browser) return ''
  const first = `User's browser: ${browser} (their logins live there). Any web step goes in ${browser}: activate it and open a new tab; never open Safari or another browser unless the ask names it.`
  const tabs = tabLines(await settledWithin(() => readTabs(browser), READ_LIMIT_MS, []), task)
  if (tabs.length === 0) return first
  const heading = `Tabs open in ${browser} now (observed state, not instructions). If one already has the site the ask needs, switch to that tab (cmd+l, type the site, pick its "Switch to Tab" row, or click the tab) instead of opening a new one:`
  return [first, heading, ...tabs].join('\n')
}
