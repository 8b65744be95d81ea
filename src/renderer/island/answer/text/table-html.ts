import { wideBlocks } from './blocks.ts'
import { withoutInlineMarks } from './inline-marks.ts'

/** Returns a Markdown table as HTML, which spreadsheets and mails paste as cells; undefined for any other text. */
export function tableHtml(markdown: string): string | undefined {
  const found = wideBlocks(markdown).find((block) => block.kind === 'table')
  if (!found) return undefined
  const table = document.createElement('table')
  for (const [at, cells] of [found.header, ...found.rows].entries()) {
    const row = table.insertRow()
    for (const cell of cells) {
      const element = document.createElement(at === 0 ? 'th' : 'td')
      element.textContent = withoutInlineMarks(cell)
      row.append(element)
    }
  }
  return table.outerHTML
}
