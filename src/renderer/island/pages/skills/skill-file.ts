import type { SkillError } from '../../../../shared/ipc/skills.ts'

export const SKILL_TEXT_MAX = 20_000
export const SKILL_NAME_MAX = 120
const DESCRIPTION_MAX = 300
/** A shorter text is a description of a skill. */
const FILE_MIN = 200

export const UNTITLED_SKILL = 'Untitled skill'

const FRONT_MATTER = /^\s*---[ \t]*\r?\n(?=[\w-]+[ \t]*:)[\s\S]*?\r?\n---[ \t]*(?:\r?\n|$)/
const STRUCTURE = /^(?:#{2,4}|[-*]|\d+[.)])\s+\S/

/** Removes the "name: value" lines between two "---" at the top of a file. */
export const stripFrontMatter = (text: string): string => text.replace(FRONT_MATTER, '')

const linesOf = (text: string) =>
  stripFrontMatter(text)
    .split('\n')
    .map((line) => line.trim())

/** Whether the text is a whole skill file, and not a description of a skill. */
export function looksLikeSkillFile(text: string): boolean {
  const lines = linesOf(text)
  return (
    stripFrontMatter(text).trim().length >= FILE_MIN &&
    /^#\s+\S/.test(lines.find(Boolean) ?? '') &&
    lines.some((line) => STRUCTURE.test(line))
  )
}

/** Reads the name from the first heading and the description from the first paragraph. */
export function parseSkillMd(text: string, fallback: string): { name: string; description: string } {
  const lines = linesOf(text)
  const heading = lines.find((line) => line.startsWith('#'))?.replace(/^#+\s*/, '')
  const start = lines.findIndex((line) => line && !line.startsWith('#'))
  const end = lines.indexOf('', start)
  const paragraph = start < 0 ? '' : lines.slice(start, end < 0 ? undefined : end).join(' ')
  return {
    name: (heading || fallback).trim().slice(0, SKILL_NAME_MAX) || UNTITLED_SKILL,
    description: (paragraph || fallback).replace(/\s*—\s*/g, ', ').slice(0, DESCRIPTION_MAX),
  }
}

/** The message to the skill builder. */
export const buildSkillPrompt = (text: string): string =>
  `${text}\n\nWrite this as a whole skill file, with a heading for each part and its rules in lists.`

export function buildErrorCopy(error: SkillError): string {
  if (error === 'signed-out') return 'Sign in first so the skill can be saved to your account.'
  if (error === 'timeout') return 'Writing that skill took too long. Try again, or say it more briefly.'
  if (error === 'http-429') return 'Too many skills at once. Try again in a minute.'
  return 'Could not build that skill right now. Try again in a moment.'
}
