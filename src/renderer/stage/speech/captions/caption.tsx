import { useEffect, useMemo, useState } from 'react'
import styles from './caption.module.css'
import { captionChunks } from './caption-chunks.ts'
import { wordTimings } from './word-timings.ts'

const ROW_MAX_CHARS = 56
/** The words are all shown a little before the voice ends. */
const CLIP_SHARE = 0.92

interface CaptionProps {
  text: string
  /** The length of the voice clip, or null when the text is only shown. */
  ms: number | null
}

/** Shows a line row by row, with its words appearing in step with the voice. */
export function Caption({ text, ms }: CaptionProps) {
  const { rows, at } = useMemo(() => {
    const { at, total } = wordTimings(text)
    const scale = ms && total ? (ms * CLIP_SHARE) / total : 1
    return { rows: captionChunks(text, ROW_MAX_CHARS), at: at.map((start) => start * scale) }
  }, [text, ms])
  const [index, setIndex] = useState(0)

  useEffect(() => {
    setIndex(0)
    const timers = rows.slice(1).map(({ startIndex }, i) => setTimeout(setIndex, at[startIndex], i + 1))
    return () => timers.forEach(clearTimeout)
  }, [rows, at])

  const row = rows[index]
  if (!row) return null
  const startOf = (word: number) => at[row.startIndex + word] ?? 0
  return (
    <p key={`${text} ${index}`} className={styles.caption} data-caption="">
      {row.words.map((word, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a word is identified by its position
        <span key={i} style={{ animationDelay: `${Math.round(startOf(i) - startOf(0))}ms` }}>
          {word}{' '}
        </span>
      ))}
    </p>
  )
}
