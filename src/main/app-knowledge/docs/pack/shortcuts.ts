import { type PipeTable, parsePipeTables } from '../../../../shared/page-text/pipe-tables.ts'
import type { DocSection } from '../../../../shared/page-text/sections.ts'
import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { pickMacCombo } from '../keys/mac-combo.ts'

/** What a key combination or a gesture does. */
export interface ShortcutMention {
  action: string
  /** Absent when it is done with the pointer. */
  keys?: string
  gesture?: string
  section: string
}

const ACTION_MAX = 160
const CELL_MAX = 80
const ROWS_MAX = 500
const JUDGED_ROWS = 40
const KEY_COLUMN = /\b(?:shortcuts?|keys?|press|hotkeys?|keystrokes?|combinations?)\b/i
/** In such a column a single letter is a key, on any page. */
const SHORTCUT_COLUMN = /\b(?:shortcuts?|hotkeys?)\b/i
const MAC_COLUMN = /\bmac(?:os)?\b|⌘/i
const OTHER_COLUMN = /\b(?:windows|win|pc|linux|chrome ?os)\b/i
const GESTURE = /\b(?:click|drag|scroll|wheel|mouse|swipe|pinch|hover)/i
/** "Left, Right" names two keys for two actions, where "G, I" is a sequence. */
const EITHER_ARROW = /^(?:up|down|left|right|home|end|pageup|pagedown) /
/** "- ⌘C: Copy" and "- Copy - ⌘C". */
const LIST_LINE = /^- (.{1,160}?)(?:: | [-–—] )(?:Press )?(.{1,600})$/gm
/** "Press **⌘** + **K** to open the command menu." */
const IN_SENTENCE = /\b(?:press|use|hit|type) ([^.;\n]{1,50}?) to ([^.;:\n]{3,120})/gi

interface Reading {
  /** Accepts single keys, which only a page about shortcuts means as such. */
  loose: boolean
  isForWindows: boolean
}

const readingOf = (title: string, reading: Reading): Reading => ({
  ...reading,
  loose: reading.loose || SHORTCUT_COLUMN.test(title),
})

/** The columns that hold keys, those for the user's system first. */
function keyColumns({ header, rows }: PipeTable, reading: Reading): number[] {
  const columns = header.map((title, at) => {
    const filled = rows.slice(0, JUDGED_ROWS).filter((row) => row[at])
    const loosely = readingOf(title, reading)
    const read = filled.filter((row) => row[at]!.length <= CELL_MAX && pickMacCombo(row[at]!, loosely))
    const isFull = filled.length > 0 && read.length * 2 >= filled.length
    const isTitled = read.length > 0 && (KEY_COLUMN.test(title) || MAC_COLUMN.test(title))
    const [wanted, other] = reading.isForWindows ? [OTHER_COLUMN, MAC_COLUMN] : [MAC_COLUMN, OTHER_COLUMN]
    const rank = wanted.test(title) ? 0 : other.test(title) ? 2 : 1
    return { at, rank, hasKeys: isFull || isTitled }
  })
  return columns
    .filter(({ hasKeys }) => hasKeys)
    .sort((one, other) => one.rank - other.rank)
    .map(({ at }) => at)
}

function mentionOf(action: string, cell: string, section: string, reading: Reading): ShortcutMention[] {
  const [sentence = ''] = stripMd(action).split(/(?<=[.!?]) (?=[A-Z])/)
  const text = trimEndChars(sentence, '. ')
  if (text.length < 2 || text.length > ACTION_MAX || !/\p{L}{2}/u.test(text)) return []
  const keys = cell.length <= CELL_MAX ? pickMacCombo(cell, reading) : null
  if (keys && EITHER_ARROW.test(keys)) return []
  if (keys) return [{ action: text, keys, section }]
  const gesture = stripMd(cell)
  return gesture.length <= CELL_MAX && GESTURE.test(gesture) ? [{ action: text, gesture, section }] : []
}

function tableMentions(table: PipeTable, section: string, reading: Reading): ShortcutMention[] {
  const columns = keyColumns(table, reading)
  const [column] = columns
  if (column === undefined) return []
  const others = table.header.map((_, at) => at).filter((at) => !columns.includes(at))
  const actionColumn = others.find(
    (at) => !OTHER_COLUMN.test(table.header[at]!) && !MAC_COLUMN.test(table.header[at]!),
  )
  if (actionColumn === undefined) return []
  const loosely = readingOf(table.header[column]!, reading)
  // A table without a header has its first shortcut there.
  const rows = pickMacCombo(table.header[column]!, reading) ? [table.header, ...table.rows] : table.rows
  return rows
    .slice(0, ROWS_MAX)
    .flatMap((row) => mentionOf(row[actionColumn] ?? '', row[column] ?? '', section, loosely))
}

/** In prose, a lone key is rather a term than a key. */
const isChord = ({ keys }: ShortcutMention) => keys?.includes('+') === true

function lineMentions({ heading, body }: DocSection, reading: Reading): ShortcutMention[] {
  const inLists = [...body.matchAll(LIST_LINE)].flatMap(([, left = '', right = '']) => {
    const isKeyFirst = pickMacCombo(left, reading) !== null
    const [cell, action] = isKeyFirst ? [left, right] : [right, left]
    return mentionOf(action, cell, heading, reading).filter(reading.loose ? ({ keys }) => keys : isChord)
  })
  const inSentences = [...body.matchAll(IN_SENTENCE)].flatMap(([, cell = '', action = '']) =>
    mentionOf(action, cell, heading, { ...reading, loose: false }).filter(isChord),
  )
  return [...inLists, ...inSentences]
}

/** Leaves out the keys that only a Mac has. */
function onWindows(mention: ShortcutMention): ShortcutMention[] {
  const { keys } = mention
  if (!keys) return [mention]
  return keys.includes('cmd') ? [] : [{ ...mention, keys: keys.replaceAll('option', 'alt') }]
}

/** Reads the tables and lists of key combinations. */
export function extractShortcuts(sections: readonly DocSection[], reading: Reading): ShortcutMention[] {
  const mentions = sections.flatMap((section) => [
    ...parsePipeTables(section.body).flatMap((table) => tableMentions(table, section.heading, reading)),
    ...lineMentions(section, reading),
  ])
  return reading.isForWindows ? mentions.flatMap(onWindows) : mentions
}
