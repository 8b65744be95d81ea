/**
 * Recognises short requests to start or stop the snow. Both matchers first reduce the text to a
 * core without greetings and closing words, then compare that core with patterns anchored at both
 * ends, so a longer sentence that merely contains a phrase does not match.
 */
const ASK_MAX = 80
const LEADING = /^(?:(?:hey|hi|hello|yo|ok|okay|please|can you|could you|would you|jarn)[ ,!]+)+/i
/**
 * U+FE0F is listed apart because an emoji may be followed by this invisible variation selector.
 */
const TRAILING = /(?:[ ,]+(?:please|jarn|now|too|everyone|buddy|friend))*(?:[ .!?❄🎄✨]|\uFE0F)*$/iu

const STARTS = [
  {
    kind: 'snow',
    reply: 'Let it snow!',
    phrase: /^(?:(?:make|let) it snow|start snowing|turn on (?:the )?snow|turn (?:the )?snow on)$/i,
  },
  { kind: 'christmas', reply: 'Merry Christmas!', phrase: /^(?:merry|happy) (?:christmas|xmas)$/i },
  { kind: 'holidays', reply: 'Happy holidays!', phrase: /^happy holidays$/i },
] as const

const SNOW = '(?:the )?snow(?:fall)?'
const STOP = new RegExp(
  `^(?:stop (?:snowing|making it snow)|(?:stop|turn off|clear|melt|end|disable|hide|remove) ${SNOW}|turn ${SNOW} off|no more snow(?:fall)?|(?:that'?s )?enough snow)$`,
  'i',
)
const BARE_STOP =
  /^(?:stop(?: (?:it|that|stop|everything))?|make it stop|cancel(?: it| that)?|(?:that'?s )?enough|knock it off)$/i

function normalizeWinterCore(raw: string): string {
  const ask = raw.replace(/\s+/g, ' ').trim()
  // An overlong ask becomes empty, which no pattern accepts. "Hey Jarn, let it snow!" first loses
  // "Hey Jarn, " and then "!", leaving "let it snow".
  return ask.length > ASK_MAX ? '' : ask.replace(LEADING, '').replace(TRAILING, '').trim()
}

export function matchWinterSnowAsk(raw: string) {
  const core = normalizeWinterCore(raw)
  const start = STARTS.find(({ phrase }) => phrase.test(core))
  return start ? ({ action: 'start', kind: start.kind, reply: start.reply } as const) : null
}

const isBareSnowStopAsk = (raw: string): boolean => BARE_STOP.test(normalizeWinterCore(raw))

/** A bare "stop" means the snow only with `snowActive`. */
export function matchWinterSnowStopAsk(raw: string, { snowActive = false } = {}) {
  const stops = STOP.test(normalizeWinterCore(raw)) || (snowActive && isBareSnowStopAsk(raw))
  return stops ? ({ action: 'stop', kind: 'stop', reply: 'Snow stopped.' } as const) : null
}
