// biome-ignore-all lint/suspicious/noArrayIndexKey: pieces of one text have no identity but their position
import { createContext, type ReactNode, use } from 'react'
import { mathToPlainText } from '../../../../shared/speech/latex.ts'
import { classNames } from '../../../shared/class-names.ts'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import { useCopy } from '../../controls/copy.ts'
import { renderTeachText } from '../../tiles/teach-text.tsx'
import { EvidenceLink } from '../../visuals/evidence-link.tsx'
import { MathBlock } from '../../visuals/figures/math-block.tsx'
import { cellWidth } from '../../visuals/tables/cell-width.ts'
import kit from '../../visuals/visuals.module.css'
import { type ListItem, shownNumbers, type WideBlock, wideBlocks } from './blocks.ts'
import { inlineParts } from './inline-marks.ts'
import styles from './text.module.css'

const COPIED_MS = 1400

/** The words that are marked in the text below this provider. */
export const KeyTerms = createContext<string[]>([])

/**
 * The default of KeyTerms is an empty list, so text drawn outside a provider comes back as the
 * bare string. Code spans and link labels do not pass through here, so no term is marked inside
 * them.
 */
function PlainPiece({ text }: { text: string }) {
  const terms = use(KeyTerms)
  return terms.length > 0 ? renderTeachText(text, terms) : text
}

function CopyableInlineCode({ code }: { code: string }) {
  const { copied, copy } = useCopy(COPIED_MS)
  return (
    <BareButton
      className={styles.code}
      title={copied ? 'Copied' : 'Click to copy'}
      onClick={(event) => {
        // Without this, the click would also reach the click handlers of the elements around the
        // text, so copying a code span could trigger them too.
        event.stopPropagation()
        copy(code)
      }}
    >
      {/* The code keeps its room, so that the line does not reflow. */}
      <code style={copied ? { visibility: 'hidden' } : undefined}>{code}</code>
      {copied && <span>Copied</span>}
    </BareButton>
  )
}

/** Draws emphasis, code spans and links. */
export function renderInlineRich(text: string): ReactNode {
  return inlineParts(text).map((part, index) => {
    if (part.kind === 'text') return <PlainPiece key={index} text={part.text} />
    if (part.kind === 'code') return <CopyableInlineCode key={index} code={part.text} />
    if (part.kind === 'link')
      return (
        <EvidenceLink key={index} url={part.url}>
          {part.text}
        </EvidenceLink>
      )
    // After the branches above only 'strong', 'em' and 's' are left, and each kind is itself the
    // name of the HTML tag. A new kind that is no tag name needs a branch of its own before this
    // line.
    const Tag = part.kind
    // The text of a mark can hold further marks, so it is split again. "**run `x`**" first gives
    // one strong part with the text "run `x`", and the second pass turns that into a text part and
    // a code part. The recursion ends because each pass takes the outer marks away.
    return <Tag key={index}>{renderInlineRich(part.text)}</Tag>
  })
}

/** Draws the marks inside a line, such as emphasis. */
type RenderInline = (text: string) => ReactNode

/** An item's nested list follows it among the items. */
function List({ items, inline }: { items: ListItem[]; inline: RenderInline }) {
  // The list must hold at least one item: the nested call below checks the length first, and Block
  // passes on the items of a parsed list.
  const outer = items[0]!
  const groups: [ListItem, ...ListItem[]][] = []
  for (const item of items) {
    // Depths 0, 1, 2, 0 become two groups, [0, 1, 2] and [0]. The first item is never deeper than
    // itself, so it opens a group and a later push finds one. An item shallower than the first
    // also opens a group and is drawn as its sibling.
    if (item.depth > outer.depth) groups.at(-1)!.push(item)
    else groups.push([item])
  }
  // The first item alone chooses the tag. Later items may differ from it, which is why each li
  // carries its own data-numbered.
  const Tag = outer.number === undefined ? 'ul' : 'ol'
  // Only the heads of the groups are numbered here; nested items get their numbers when their own
  // List is drawn. An undefined number leaves the value attribute out.
  const numbers = shownNumbers(groups.map(([item]) => item))
  return (
    <Tag dir="auto">
      {groups.map(([{ text, number }, ...nested], index) => (
        <li key={index} value={numbers[index]} data-numbered={number !== undefined}>
          {inline(text)}
          {nested.length > 0 && <List items={nested} inline={inline} />}
        </li>
      ))}
    </Tag>
  )
}

function Block({ block, inline }: { block: WideBlock; inline: RenderInline }) {
  switch (block.kind) {
    case 'heading':
      return <h2>{inline(block.text)}</h2>
    case 'paragraph':
      return <p>{inline(block.text)}</p>
    case 'math':
      // The block's text still holds its delimiters, such as $$, and goes to MathBlock both as it
      // is and as plain symbols.
      return <MathBlock steps={[{ expression: mathToPlainText(block.text), latex: block.text }]} />
    case 'quote':
      // A quote holds blocks of its own, so Block calls itself and lists or tables inside a quote
      // are drawn like those outside.
      return (
        <blockquote dir="auto">
          {block.blocks.map((inner, index) => (
            <Block key={index} block={inner} inline={inline} />
          ))}
        </blockquote>
      )
    case 'list':
      return <List items={block.items} inline={inline} />
    case 'table':
      return (
        <div className={classNames(kit.tableScroller, styles.table)}>
          <table dir="auto">
            <thead>
              <tr>
                {block.header.map((cell, index) => (
                  <th key={index} style={cellWidth(cell, block.header.length)}>
                    {inline(cell)}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {block.rows.map((row, rowIndex) => (
                <tr key={rowIndex}>
                  {row.map((cell, index) => (
                    <td key={index} style={cellWidth(cell, block.header.length)}>
                      {inline(cell)}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )
  }
}

/**
 * The inline function is handed down through quotes, lists and tables, so a caller that passes its
 * own replaces the drawing of marks at every depth, except in math blocks, which do not use it.
 */
export function renderWideAnswerBlocks(raw: string, inline: RenderInline = renderInlineRich): ReactNode {
  return (
    <div className={styles.blocks}>
      {wideBlocks(raw).map((block, index) => (
        <Block key={index} block={block} inline={inline} />
      ))}
    </div>
  )
}
