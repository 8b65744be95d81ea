import { normText } from '../../../../shared/util/norm-text.ts'
import type { KnowledgeTool } from './knowledge-tool.ts'

const GOOGLE_EDITORS = 'https://docs.google.com'
/** Google's editors share one origin. */
const EDITOR_PATHS: readonly [path: string, id: string][] = [
  ['/spreadsheets', 'google-sheets'],
  ['/presentation', 'google-slides'],
  ['/document', 'google-docs'],
]

/** "2025", "v26 1", "R2026a", "CC" and "(Beta)" at the end of an application's name. */
const VERSION_WORDS = /(?: (?:v?\d+|r\d{4}[ab]|beta|cc|dc))+$/

/** An application's name in lower-case words, without its version. */
export const plainAppName = (appName: string): string => normText(appName).replace(VERSION_WORDS, '')

/** Returns the tool whose application the system reports under this name. */
export function toolForAppName(appName: string, tools: readonly KnowledgeTool[]): KnowledgeTool | null {
  const name = normText(appName)
  if (!name) return null
  const named = tools.find(({ names, frontNames = [] }) => names.includes(name) || frontNames.includes(name))
  if (named) return named
  const plain = plainAppName(appName)
  // A web tool has no versions: "QuickBooks 2024" is not QuickBooks Online.
  return tools.find(({ names, toolPack, origin }) => toolPack && !origin && names.includes(plain)) ?? null
}

/** Returns the tool of the web page in front. */
export function frontWebToolFor(frontUrl: string, tools: readonly KnowledgeTool[]): KnowledgeTool | null {
  const page = URL.parse(frontUrl)
  if (!page) return null
  if (page.origin === GOOGLE_EDITORS) {
    const path = page.pathname.toLowerCase()
    const id = EDITOR_PATHS.find(([prefix]) => path.startsWith(prefix))?.[1]
    const editor = tools.find((tool) => tool.id === id)
    if (editor) return editor
  }
  return tools.find(({ origin }) => origin === page.origin) ?? null
}
