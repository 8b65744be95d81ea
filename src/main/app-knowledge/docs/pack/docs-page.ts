import type { DocSection } from '../../../../shared/page-text/sections.ts'
import type { DocsSubject } from '../../for-ask/tools/knowledge-tool.ts'

/** A documentation page as text, see `htmlToText`. */
export interface DocsPage {
  url: string
  kind: DocsSubject
  /** An ISO time. */
  fetchedAt: string
  text: string
  /** An index for models, which lists other pages. */
  llms: boolean
}

/** A page with its sections, without those about other systems. */
export interface ReadPage extends DocsPage {
  sections: DocSection[]
}
