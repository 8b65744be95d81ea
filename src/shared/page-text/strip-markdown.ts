import { cleanInline } from './markup.ts'

/** Removed markup leaves a space before punctuation, as in "Click OK ." */
const closedUp = (text: string): string => cleanInline(text).replace(/ ([.,;:!?])(?= |$)/g, '$1')

/** The plain one-line text of a Markdown fragment. */
export function stripMd(text: string): string {
  if (!/[[<*_`#]/.test(text)) return closedUp(text)
  const plain = text
    .replace(/!\[[^[\]]*\]\([^()]*\)/g, '')
    .replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
    .replace(/<[^<>]*>/g, '')
    .replace(/(\*\*|__)(.*?)\1/g, '$2')
    .replaceAll('**', '')
    .replace(/(?<![\w*])\*(?!\s)([^*]+)\*(?!\w)/g, '$1')
    .replace(/`([^`]*)`/g, '$1')
    .replace(/^#+\s*/, '')
    .replace(/\s?\{#[\w-]+\}/g, '')
  return closedUp(plain)
}
