import { KIND_KEYWORDS } from '../../../../shared/page-text/llms-index.ts'
import type { DocsSubject } from '../../for-ask/tools/knowledge-tool.ts'

const ORDER = ['shortcuts', 'urlScheme', 'cli', 'scripting'] as const satisfies DocsSubject[]

/** What a documentation page is about, judged by its address and title. */
export const kindOf = (url: string, title = ''): DocsSubject =>
  ORDER.find((kind) => KIND_KEYWORDS[kind]?.test(`${title} ${url}`)) ?? 'help'
