import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'

function tableText(rows: unknown): string {
  const cellText = ({ content }: JsonObject) =>
    objectsOf(content).map(elementText).join(' ').replace(/\s+/g, ' ').trim()
  return objectsOf(rows)
    .map(({ tableCells }) => `${objectsOf(tableCells).map(cellText).join('\t')}\n`)
    .join('')
}

function elementText({ paragraph, table, tableOfContents }: JsonObject): string {
  const runs = asObject(paragraph)?.elements
  if (runs)
    return objectsOf(runs)
      .map(({ textRun }) => textOr(asObject(textRun)?.content, ''))
      .join('')
  if (table) return tableText(asObject(table)?.tableRows)
  return docBodyText(tableOfContents)
}

/** The plain text of a document's body: its paragraphs, and each row of a table on a line of its own. */
export const docBodyText = (body: unknown): string =>
  objectsOf(asObject(body)?.content).map(elementText).join('')

function tabPieces(tab: JsonObject, isOnlyTab: boolean): string[] {
  const text = docBodyText(asObject(tab.documentTab)?.body)
  const children = objectsOf(tab.childTabs)
  const title = textOr(asObject(tab.tabProperties)?.title, '') || 'Tab'
  const hasHeading = !isOnlyTab || children.length > 0
  return [hasHeading ? `## ${title}\n${text}` : text, ...children.flatMap((child) => tabPieces(child, false))]
}

/** The plain text of a document with all its tabs, each under its title when there are several. */
export function docText({ tabs, body }: JsonObject): string {
  const top = objectsOf(tabs)
  if (top.length === 0) return docBodyText(body)
  return top.flatMap((tab) => tabPieces(tab, top.length === 1)).join('\n')
}
