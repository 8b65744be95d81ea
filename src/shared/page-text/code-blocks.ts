import { decodeEntities, replaceElements, replaceTags } from './markup.ts'

const LINE_END = /<br\b[^<>]*>|(?:<\/(?:div|li|p)\s*>)+\n?/gi

/** Takes the preformatted text out of a page, so that no later step changes its spaces. `restore` puts it back, fenced. */
export function withoutCode(html: string): { rest: string; restore(text: string): string } {
  const blocks: string[] = []
  const rest = replaceElements(html.replaceAll('\0', ''), 'pre', ({ inner }) => {
    const code = decodeEntities(replaceTags(inner.replace(LINE_END, '\n'), '')).replaceAll('\r', '')
    blocks.push(code.replace(/^(?:[^\S\n]*\n)+/, '').trimEnd())
    return `\n\0CODE${blocks.length - 1}\0\n`
  })
  const restore = (text: string) =>
    text.replace(/\0CODE(\d+)\0/g, (_, index) => `\n\`\`\`\n${blocks[Number(index)]}\n\`\`\`\n`)
  return { rest, restore }
}
