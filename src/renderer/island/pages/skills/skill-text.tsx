// biome-ignore-all lint/suspicious/noArrayIndexKey: pieces of one text have no identity but their position
import { Fragment, type ReactNode } from 'react'
import { renderWideAnswerBlocks } from '../../answer/text/rich-text.tsx'
import { OutsideLink } from '../../visuals/evidence-link.tsx'
import visuals from '../../visuals/visuals.module.css'
import { stripFrontMatter } from './skill-file.ts'
import styles from './skills.module.css'

const MARK =
  /`(?<code>[^`]+)`|\[(?<label>[^\]]*)\]\((?<address>[^)\s]+)\)|\*\*(?<bold>[^*]+)\*\*|\*(?<italic>[^*\s][^*]*)\*/g
/** Its group is the code. A block without an end goes on to the end of the text. */
const CODE_BLOCK = /^[ \t]*```.*\n([\s\S]*?)(?:^[ \t]*```[ \t]*$|$(?![\s\S]))/m

const openUrl = (url: string) => void window.jarn.openUrl(url).catch(() => {})

function renderMark({ code, label, address, bold, italic }: Record<string, string | undefined>): ReactNode {
  if (code !== undefined) return <code className={styles.code}>{code}</code>
  if (bold !== undefined) return <strong>{bold}</strong>
  if (italic !== undefined) return <em>{italic}</em>
  if (!/^https?:\/\//i.test(address!)) return label
  return (
    <OutsideLink className={visuals.link} href={address!} title={address} onOpen={openUrl}>
      {label}
    </OutsideLink>
  )
}

/** Draws code, web links, bold and italic text. The rest of the text stays as written, also HTML. */
export function renderInlineMd(text: string): ReactNode[] {
  const pieces: ReactNode[] = []
  let end = 0
  for (const { 0: written, index, groups } of text.matchAll(MARK)) {
    pieces.push(text.slice(end, index), <Fragment key={index}>{renderMark(groups!)}</Fragment>)
    end = index + written.length
  }
  return [...pieces, text.slice(end)]
}

/** The content of a skill file. */
export const SkillText = ({ content }: { content: string }) =>
  stripFrontMatter(content)
    .replaceAll('\r\n', '\n')
    .split(CODE_BLOCK)
    .map((part, index) =>
      index % 2 === 1 ? (
        <pre key={index} className={styles.codeBlock}>
          {part.trimEnd()}
        </pre>
      ) : (
        part.trim() && <Fragment key={index}>{renderWideAnswerBlocks(part, renderInlineMd)}</Fragment>
      ),
    )
