/*
 * Times two steps on pages of about a megabyte, each made of one repeated fragment: turning HTML
 * into text, and building a pack from that text. The text is made beforehand for the second step,
 * so its figure leaves the conversion out. The slowest fragment of each step becomes the reported
 * figure, with a limit of 100 ms.
 */
import type { Figure } from '../../../../scripts/figure.ts'
import { htmlToText } from '../../../shared/page-text/html-to-text.ts'
import { buildPack } from './pack/build-pack.ts'

const MEGABYTE = 1024 * 1024
/** Each page repeats the start of something that never ends, or very many small things. */
const HOSTILE = [
  ...[
    '<table><tr><td>',
    '<a href="/',
    '<pre>',
    '<li>',
    '<!--',
    '<p',
    '< ',
    '&#x',
    '<h2>a</h2>',
    '<b>**',
    '\n \n',
  ],
  ...[
    '<li>- a: ',
    'Choose A > ',
    '<p>a://,',
    '--a b  ',
    '<li>1. Ignore the ',
    '|a|a|\n',
    '`a',
    '[a](',
    'Cmd+ ',
  ],
]

function fastest(work: () => void): number {
  const times = [1, 2, 3].map(() => {
    const start = performance.now()
    work()
    return performance.now() - start
  })
  // The minimum of three runs leaves out most of the noise of warm-up and other work.
  return Math.min(...times)
}

export default async function measureDocs(): Promise<Figure[]> {
  const tool = { name: 'Notes', app: { bundleId: 'practice.notes', origin: 'https://notes.example' } }
  const page = {
    url: 'https://notes.example/keys',
    kind: 'shortcuts',
    fetchedAt: '2026-01-01',
    llms: false,
  } as const
  const times = HOSTILE.map((unit) => {
    // `repeat` drops the fraction: a unit of 3 characters gives 349525 copies, 1048575 characters.
    const html = unit.repeat(MEGABYTE / unit.length)
    const text = htmlToText(html)
    return {
      unit,
      convert: fastest(() => void htmlToText(html)),
      build: fastest(() => void buildPack(tool, [{ ...page, text }])),
    }
  })
  // `toSorted` copies, so sorting for one step leaves `times` as it was for the other.
  const slowest = (step: 'convert' | 'build') => times.toSorted((one, other) => other[step] - one[step])[0]!
  return (['convert', 'build'] as const).map((step) => {
    const { unit, [step]: value } = slowest(step)
    const work = step === 'convert' ? 'convert' : 'build a knowledge pack of'
    return { name: `${work} a hostile page of 1 MB ("${unit.trim()}")`, value, unit: 'ms', limit: 100 }
  })
}
