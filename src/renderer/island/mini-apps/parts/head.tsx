/*
 * Draws the head row that the mini apps share, and an avatar built from a name.
 */
import type { ReactNode } from 'react'
import kit from '../../visuals/visuals.module.css'
import styles from '../mini-apps.module.css'

interface HeadProps {
  /** A picture before the title. */
  lead?: ReactNode
  title: ReactNode
  lines?: (string | undefined)[]
  /** Pills and buttons at the end. */
  children?: ReactNode
}

/**
 * Repeated lines collapse into one and empty ones drop out, which also keeps the line usable as a
 * React key: ['Rain', undefined, 'Rain'] shows one 'Rain'.
 */
export function Head({ lead, title, lines = [], children }: HeadProps) {
  return (
    <div className={styles.head}>
      {lead}
      <div className={kit.grow}>
        <strong>{title}</strong>
        {[...new Set(lines)].filter(Boolean).map((line) => (
          <small key={line} className={kit.sub}>
            {line}
          </small>
        ))}
      </div>
      {children}
    </div>
  )
}

/** The first letters of the first and the last word. */
function initialsOf(name: string): string {
  // Takes a letter or digit only at the start or after white space. "north sea team" gives n, s, t
  // and so "NT", "north" gives "N", and "(ops)" gives "?".
  const letters = name.match(/(?<!\S)[\p{L}\p{N}]/gu) ?? []
  return `${letters[0] ?? '?'}${letters.length > 1 ? letters.at(-1) : ''}`.toUpperCase()
}

export function Avatar({ name, large, unread }: { name: string; large?: boolean; unread?: boolean }) {
  return (
    <span className={styles.avatar} data-large={large}>
      <span aria-hidden="true">{initialsOf(name)}</span>
      {unread && <i role="img" aria-label="Unread" />}
    </span>
  )
}
