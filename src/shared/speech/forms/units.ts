type Forms = [singular: string, plural: string]

const CURRENCY: Record<string, Forms> = {
  $: ['dollar', 'dollars'],
  '€': ['euro', 'euros'],
  '£': ['pound', 'pounds'],
  '¥': ['yen', 'yen'],
}
const SCALE_WORDS: Record<string, string> = {
  k: 'thousand',
  m: 'million',
  b: 'billion',
  bn: 'billion',
  tn: 'trillion',
}

/** "%" stands for the plural ending. "m", "g", "s" and "in" are left out: they mean too many things. */
const UNITS = new Map<string, Forms>([
  ...Object.entries({
    km: 'kilometer%',
    cm: 'centimeter%',
    mm: 'millimeter%',
    mi: 'mile%',
    kg: 'kilogram%',
    mg: 'milligram%',
    lb: 'pound%',
    lbs: 'pound%',
    oz: 'ounce%',
    ml: 'milliliter%',
    mph: 'mile% per hour',
    'km/h': 'kilometer% per hour',
    ms: 'millisecond%',
    sec: 'second%',
    min: 'minute%',
    mins: 'minute%',
    hr: 'hour%',
    hrs: 'hour%',
    KB: 'kilobyte%',
    MB: 'megabyte%',
    GB: 'gigabyte%',
    TB: 'terabyte%',
    Mbps: 'megabit% per second',
    Hz: 'hertz',
    MHz: 'megahertz',
    GHz: 'gigahertz',
    kWh: 'kilowatt hour%',
    fps: 'frame% per second',
    px: 'pixel%',
  }).map(([token, words]): [string, Forms] => [token, [words.replace('%', ''), words.replace('%', 's')]]),
  ['ft', ['foot', 'feet']],
])

const UNIT = [...UNITS.keys()].join('|')
const NUM = String.raw`((?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+)?)`
const LEFT = String.raw`(?<![\w.$€£¥])`
const AMOUNT = String.raw`${NUM}(?:(k|bn|tn|[mb]| (?:thousand|[mb]illion|trillion))\b)?`

/** "AU$15" stays as it is, and so does "€1.299,00". */
const CURRENCY_RANGE_RE = new RegExp(String.raw`(?<![A-Z])([$€£¥])${AMOUNT}(?:–|-| – )\1?${AMOUNT}`, 'gi')
const CURRENCY_RE = new RegExp(String.raw`(?<![A-Z])([$€£¥])${AMOUNT}(?![.,]?\d|[a-z])`, 'gi')
const DEGREES_RE = new RegExp(`${LEFT}([-−])?${NUM} ?°(?: ?([FC]))?(?![A-Za-z])`, 'g')
/** Takes the full stop of "10 min. away" and "5 ft. 2 in." along. */
const UNIT_RE = new RegExp(
  String.raw`${LEFT}${NUM} ?(${UNIT})(?![\w/]|\.\w)(?:\.(?= [a-z]| \d+ ?(?:${UNIT}|in)\b))?`,
  'g',
)

const counted = (number: string, [singular, plural]: Forms, asAdjective = false) =>
  `${number} ${number === '1' || asAdjective ? singular : plural}`

/** "A 10 min walk" is a ten minute walk. */
const isAdjective = (at: number, text: string) => /\ban? $/i.test(text.slice(0, at))

function scaleWord(scale = ''): string {
  const word = scale.trim().toLowerCase()
  return word && ` ${SCALE_WORDS[word] ?? word}`
}

function sayRange(sign: string, from: string, fromScale: string, to: string, toScale: string): string {
  return `${from}${fromScale === toScale ? '' : fromScale} to ${to}${toScale} ${CURRENCY[sign]![1]}`
}

function sayAmount(sign: string, number: string, scale: string, asAdjective: boolean): string {
  const forms = CURRENCY[sign]!
  if (scale) return `${number}${scale} ${forms[asAdjective ? 0 : 1]}`
  const [, whole, cents] = (sign !== '¥' && /^([\d,]+)\.(\d\d)$/.exec(number)) || []
  if (!whole) return counted(number, forms, asAdjective)
  const change =
    cents === '00'
      ? ''
      : ` and ${counted(String(Number(cents)), sign === '£' ? ['penny', 'pence'] : ['cent', 'cents'])}`
  return counted(whole, forms) + change
}

/** Puts currency signs, ranges, degrees, percent signs and units into words. */
export function spokenUnits(text: string): string {
  return text
    .replace(/(?<![\w.,)])[-−](?=[$€£¥]\d)/g, 'minus ')
    .replace(CURRENCY_RANGE_RE, (_, sign, from, fromScale, to, toScale) =>
      sayRange(sign, from, scaleWord(fromScale), to, scaleWord(toScale)),
    )
    .replace(
      DEGREES_RE,
      (_, minus, number, scale) =>
        `${minus ? 'minus ' : ''}${counted(number, ['degree', 'degrees'])}${scale === 'C' ? ' Celsius' : ''}`,
    )
    .replace(/(?<=\d) ?– ?(?=-?\d|minus \d)/g, ' to ')
    .replace(/(?<=\d) ?%/g, ' percent')
    .replace(CURRENCY_RE, (_, sign, number, scale, at, whole) =>
      sayAmount(sign, number, scaleWord(scale), isAdjective(at, whole)),
    )
    .replace(UNIT_RE, (_, number, unit, at, whole) =>
      counted(number, UNITS.get(unit)!, isAdjective(at, whole)),
    )
    .replaceAll(' & ', ' and ')
    .replace(/(?<=^|\s)~ ?(?=\d)/g, 'about ')
}
