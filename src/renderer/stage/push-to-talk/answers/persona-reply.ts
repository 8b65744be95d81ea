import { oneLine } from '../../../../shared/util/one-line.ts'

const MAX_REPLY_CHARS = 220

const BANNED_OPENERS = [
  /^(?:great|good|excellent) question[,.!:]*\s*/i,
  /^(?:sure(?: thing)?|of course|certainly|absolutely)[,.!:]+\s*/i,
  /^(?:i'd|i would) be happy to help[,.!:]*\s*/i,
  /^as an ai(?: \w+)?[,.!:]*\s*/i,
]

/** Returns the text as it should be spoken: without markup and addresses, and with the names of the keys. */
function speakable(raw: string): string {
  return oneLine(
    raw
      .replace(/```[\s\S]*?```/g, ' ')
      .replace(/[*_`#>]+/g, '')
      .replace(/https?:\/\/\S*/gi, '')
      .replace(/\s*[—–]\s*/g, ', ')
      .replace(/\bfn\s*(?:\+|and)\s*(?:ctrl|control)\b/gi, 'function and control')
      .replace(/\bfn\b/gi, 'function'),
  )
}

function cutReply(text: string): string {
  const cut = text.slice(0, MAX_REPLY_CHARS)
  const blank = cut.lastIndexOf(' ')
  return `${(blank > MAX_REPLY_CHARS / 2 ? cut.slice(0, blank) : cut).replace(/[,;:]$/, '')}.`
}

/** Shapes an answer into a short spoken reply of at most two sentences. */
export function personaReply(raw: string): string {
  const text = BANNED_OPENERS.reduce((rest, opener) => rest.replace(opener, ''), speakable(raw))
    .replace(/!+/g, '.')
    .trim()
  const [first = '', second = ''] = text.match(/.+?(?:[.?](?=\s|$)|$)/g)?.map((each) => each.trim()) ?? []
  const both = `${first} ${second}`.trim()
  const reply = [both, first].find((each) => each.length <= MAX_REPLY_CHARS) ?? cutReply(text)
  return reply.charAt(0).toUpperCase() + reply.slice(1)
}
