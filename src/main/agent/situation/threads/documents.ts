import { posix } from 'node:path'
import { trimmedText } from '../../../../shared/util/cut-text.ts'

const TEXT_MAX = 80
const CHECK_BOX = /^[ \t]*[-*][ \t]+\[([ xX])\][ \t]+(.*)/gm
const MILESTONE = /^#{2,3}[ \t]+((?:\d+[.)]|(?:phase|milestone) ?\d).{0,200}?)[ \t][—–-]{1,2}[ \t](.+)/gim
const FINISHED = /^(?:done|implemented|completed?|shipped|finished)\.?$/i

export interface PlanDoc {
  /** Within the repository. */
  path: string
  title: string
  open: number
  done: number
  /** When it was last committed. */
  at: number
  nextOpen?: string
}

const headingOf = (text: string) => /^# (.*)/m.exec(text)?.[1]?.trim()

/** The check boxes of a plan, or else its numbered headings that end in a status. */
function itemsOf(text: string): { name: string; finished: boolean }[] {
  const boxes = [...text.matchAll(CHECK_BOX)].map(([, mark, name = '']) => ({ name, finished: mark !== ' ' }))
  if (boxes.length > 0) return boxes
  return [...text.matchAll(MILESTONE)].map(([, name = '', status = '']) => ({
    name: `${name.replace(/^\d+\./, '').trim()} (${status.trim()})`,
    finished: FINISHED.test(status.trim()),
  }))
}

export function planDocOf(path: string, text: string, at: number): PlanDoc {
  const items = itemsOf(text)
  const open = items.filter(({ finished }) => !finished)
  const title = trimmedText(headingOf(text) || posix.basename(path, '.md').replace(/[-_]+/g, ' '), TEXT_MAX)
  const nextOpen = trimmedText(open[0]?.name, TEXT_MAX) || undefined
  return { path, title, open: open.length, done: items.length - open.length, at, nextOpen }
}

/** What a repository is: its README's heading, or the first line of text when the heading only repeats the name. */
export function readmeAbout(readme: string, repoName: string): string | undefined {
  const keyOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
  const heading = headingOf(readme)?.replace(/[*_`]/g, '').trim() ?? ''
  const firstLine = readme
    .split('\n')
    .map((line) => line.replace(/[*_`>#]/g, '').trim())
    .find((line) => line && line !== heading && !/^(?:\[?!\[|<|---)/.test(line))
  return (
    trimmedText(heading && keyOf(heading) !== keyOf(repoName) ? heading : firstLine, TEXT_MAX) || undefined
  )
}
