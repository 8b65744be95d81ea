/*
 * Collects the samples of answers with rich content: visuals, embeds, show programs, attachments
 * and malformed input. The helpers turn raw visuals into normalized sections, and rich adds the
 * common answer text together with a selector for content that must be there before the sample
 * counts as ready. The fixtures are dealt out to the samples by position, so their order in the
 * other modules matters here.
 */
import { normalizeAnswerSections } from '../../../../src/shared/answers/sections.ts'
import type { IslandState } from '../../../../src/shared/island/state.ts'
import type { Sample } from '../sample.ts'
import { CARDS, EMBEDS } from './embeds.ts'
import { PROGRAMS } from './programs.ts'
import { MALFORMED_VISUALS, VISUALS } from './visuals.ts'

const DAY_MS = 86_400_000
const ANSWER = 'Here is what I found.'

/**
 * The given state is spread last and could replace the title or the answer. waitFor must match
 * something the sample really draws.
 */
const rich = (answerTitle: string, waitFor: string, state: IslandState): Sample => ({
  state: { answerTitle, answer: ANSWER, ...state },
  rich: { waitFor },
})
/**
 * Malformed visuals pass through the same normalizer as good ones, so both kinds of sample take
 * the same path.
 */
const sections = (visuals: object[]) => ({
  answerSections: normalizeAnswerSections(visuals.map((visual) => ({ visual }))),
})
const shows = (...programs: string[]) => sections(programs.map((ui) => ({ kind: 'show', ui })))

/**
 * Object.values keeps the order in which the keys were written, and the slices depend on it. The
 * 18 visuals are cut at 6 and 12, which puts table, chart and math in the samples that wait for
 * them. A visual inserted near the top shifts the later ones and can leave a sample waiting in
 * vain.
 */
const [visuals, embeds] = [Object.values(VISUALS), Object.values(EMBEDS)]

/**
 * The figures agree with each other: 102 − 100 gives change 2, which is 2 percent, and the last
 * bar is the price. Bar times run from 10:10 to 10:40 in steps of five minutes; an eleventh bar
 * would read 10:60.
 */
const answerStockToday: IslandState['answerStockToday'] = {
  forAnswer: ANSWER,
  symbol: 'LARK',
  name: 'Larkspur Goods',
  currency: 'USD',
  price: 102,
  open: 100.4,
  high: 102.6,
  low: 99.8,
  previousClose: 100,
  change: 2,
  changePercent: 2,
  asOf: new Date().toISOString().slice(0, 10),
  bars: [100.1, 99.9, 100.8, 101.5, 101.1, 102.5, 102].map((price, at) => ({
    time: `10:${10 + 5 * at}`,
    price,
  })),
  source: { label: 'Exa', url: 'https://exa.ai/quote/LARK' },
}

/**
 * Math.floor(at / 2) yields 0, 0, 1, 1, so two entries fall on today and two a day earlier. Titles
 * are picked by position and need one for each kind.
 */
const answerTimeline = (['commit', 'pull-request', 'decision', 'audit'] as const).map((kind, at) => ({
  id: kind,
  kind,
  title: ['Add the tax once', 'Coupons at checkout', 'Keep prices in cents', 'Review of sign-in'][at]!,
  timestamp: Date.now() - Math.floor(at / 2) * DAY_MS,
  project: 'shop',
  source: 'Git',
  ...(kind === 'commit' && { revision: '9f2c41d07be3a655', url: 'https://code.example/9f2c41d' }),
}))

/** Each holds many widgets on one tall card, because every sample costs the gallery's test a page load. */
export const RICH_ANSWERS: Record<string, Sample> = {
  'rich tables': rich('Tables and graphs', 'table', sections(visuals.slice(0, 6))),
  'rich lists': rich('Charts and lists', '[data-slot=chart]', sections(visuals.slice(6, 12))),
  'rich code': rich('Math and code', '.katex', sections(visuals.slice(12))),
  'rich mini apps 1': rich('Mini apps', '[data-embed-kind]', { answerEmbeds: embeds.slice(0, 7) }),
  'rich mini apps 2': rich('Mini apps', '[data-embed-kind]', { answerEmbeds: embeds.slice(7) }),
  'rich show': rich(
    'Show programs',
    '[data-slot=show-ui]',
    shows(PROGRAMS.figures, PROGRAMS.total, PROGRAMS.plot, PROGRAMS.stepper),
  ),
  'rich sketches': rich(
    'Sketches',
    '[data-slot=scene]',
    shows(PROGRAMS.scene, PROGRAMS.sequence, PROGRAMS.catalogue),
  ),
  'rich attachments': rich('Results', '[data-slot=stock-today]', {
    answerStockToday,
    answerCards: CARDS,
    answerFiles: [
      {
        name: 'quarterly-report-final-version-with-all-comments-2024.pdf',
        path: '/Users/ada/Documents/Work/report.pdf',
      },
      { name: 'Invoices', path: '/Users/ada/Documents/Invoices', dir: true },
    ],
    answerTimeline,
  }),
  'rich malformed': rich('Malformed visuals', '[data-embed-kind]', {
    ...sections(MALFORMED_VISUALS),
    answerCards: [{ kind: 'web', title: 'Never shown', url: 'javascript:alert(1)' }],
    answerEmbeds: [
      { kind: 'chart' },
      { kind: 'timer', seconds: 'soon' },
      { kind: 'checklist', items: 'none' },
      { kind: 'contact', name: 'W'.repeat(120), email: 'x'.repeat(120), url: 'javascript:alert(1)' },
    ] as never,
  }),
}
