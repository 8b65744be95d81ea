// biome-ignore-all lint/suspicious/noArrayIndexKey: pieces of one text have no identity but their position
import { createContext, type ReactNode, use } from 'react'
import { useCopy } from '../../controls/copy.ts'
import { renderTeachText } from '../../tiles/teach-text.tsx'
import { type WideBlock, wideBlocks } from './blocks.ts'
import styles from './text.module.css'

const COPIED_MS = 1400

/** The words that are marked in the text below this provider. */
export const KeyTerms = createContext<string[]>([])

function PlainPiece({ text }: { text: string }) {
  const terms = use(KeyTerms)
  return terms.length > 0 ? renderTeachText(text, terms) : text
}

function CopyableInlineCode({ code }: { code: string }) {
  const { copied, copy } = useCopy(COPIED_MS)
  return (
    <button
      type="button"
      className={styles.code}
      title={copied ? 'Copied' : 'Click to copy'}
      onClick={(event) => {
        event.stopPropagation()
        copy(code)
      }}
    >
      {/* The code keeps its room, so that the line does not reflow. */}
      <code style={copied ? { visibility: 'hidden' } : undefined}>{code}</code>
      {copied && <span>Copied</span>}
    </button>
  )
}

/** Draws bold spans and code spans. */
export function renderInlineRich(text: string): ReactNode {
  const pieces = text.split(/(\*\*[^*]+\*\*|`[^`]+`)/)
  return pieces.map((piece, index) => {
    if (index % 2 === 0) return <PlainPiece key={index} text={piece} />
    if (piece.startsWith('`')) return <CopyableInlineCode key={index} code={piece.slice(1, -1)} />
    return <strong key={index}>{piece.slice(2, -2)}</strong>
  })
}

function Block({ block }: { block: WideBlock }) {
  switch (block.kind) {
    case 'heading':
      return <h2>{renderInlineRich(block.text)}</h2>
    case 'paragraph':
      return <p>{renderInlineRich(block.text)}</p>
    case 'list':
      return (
        <ul>
          {block.items.map((item, index) => (
            <li key={index}>{renderInlineRich(item)}</li>
          ))}
        </ul>
      )
    case 'table':
      return (
        <div className={styles.table}>
          <table>
            <thead>
              <tr>
                {block.header.map((cell, index) => (
                  <th key={index}>{renderInlineRich(cell)}</th>
                ))}
              </tr>
            </thead>
            <tbody>
              {block.rows.map((row, rowIndex) => (
                <tr key={rowIndex}>
                  {row.map((cell, index) => (
                    <td key={index}>{renderInlineRich(cell)}</td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )
  }
}

export function renderWideAnswerBlocks(raw: string): ReactNode {
  return (
    <div className={styles.blocks}>
      {wideBlocks(raw).map((block, index) => (
        <Block key={index} block={block} />
      ))}
    </div>
  )
}
