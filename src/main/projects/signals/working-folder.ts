import { stripVTControlCharacters } from 'node:util'
import { type PathRules, projectRootOf } from './project-folder.ts'

/** A colour code as the JSON of a transcript writes it. */
const WRITTEN_COLOUR = /\\(?:u001b|x1b)\[[\d;?]*[a-z]/gi
const FOLDER_CHANGE = /\bcd\s+\\?["']?((?:\/|[a-z]:[\\/])[^\s"'\\;&|]*)/gi
const PATH = /(?<![\w.:/\\~-])(?:\/|[a-z]:[\\/]+)[\w.@+~-]+(?:[\\/]+[\w.@+~-]+)*/gi
/** Each lookup reads the disk, and a transcript names thousands of paths. */
const CANDIDATES_MAX = 200

const plain = (text: string): string => stripVTControlCharacters(text).replace(WRITTEN_COLOUR, '')

/**
 * The project in which a coding agent worked near a position in its transcript, by default at the end. Empty when the
 * text names no folder of a project.
 */
export function workingProjectDir(
  os: PathRules,
  transcript: string,
  position = transcript.length,
  exists?: (path: string) => boolean,
): string {
  // The position counts the codes in front of it.
  const before = plain(transcript.slice(0, position))
  const text = before + plain(transcript.slice(position))
  const candidates = [
    ...[...text.matchAll(FOLDER_CHANGE)].map(({ index, 1: path }) => ({ path: path!, index, rank: 0 })),
    ...[...text.matchAll(PATH)].map(({ index, 0: path }) => ({ path, index, rank: 1 })),
  ]
    .map((each) => ({ ...each, distance: Math.abs(each.index - before.length) }))
    .sort((a, b) => a.distance - b.distance || a.rank - b.rank)
    .slice(0, CANDIDATES_MAX)
  const seen = new Map<string, string>()
  for (const { path } of candidates) {
    // A package that the project uses is no project of the user's.
    const [own = ''] = path.replaceAll(/\\{2,}/g, '\\').split(/[\\/]node_modules(?:[\\/]|$)/)
    const folder = seen.get(own) ?? projectRootOf(os, own.replace(/[",;)\]}]+$/, ''), exists)
    if (folder) return folder
    seen.set(own, folder)
  }
  return ''
}
