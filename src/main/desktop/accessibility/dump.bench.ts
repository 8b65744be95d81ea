import type { Figure } from '../../../../scripts/figure.ts'
import { scrubVerdictState } from '../../../shared/redaction/redact-records.ts'
import { createDumpReader } from './dump-reader.ts'
import { createStableHandles } from './stable-handles.ts'

const ELEMENTS = 2000
const ROUNDS = 200
const WARM_UP_ROUNDS = 30

const SENTENCE = 'The quarterly report for the northern region is ready, and three people have read it. '
const KINDS = [
  { tag: 'button', role: 'AXButton', label: 'Reply to Mara Lind' },
  { tag: 'text', role: 'AXStaticText', label: SENTENCE.repeat(2) },
  {
    tag: 'link',
    role: 'AXLink',
    label: 'Invoice 2024-117',
    url: 'https://shop.example/orders/117?ref=mail#top',
  },
  { tag: 'text', role: 'AXStaticText', label: 'Tuesday, 14:05' },
  { tag: 'textfield', role: 'AXTextField', label: 'Subject', value: `Re: ${SENTENCE}` },
  { tag: 'checkbox', role: 'AXCheckBox', label: 'Select message', checked: false },
  { tag: 'cell', role: 'AXCell', label: 'mara.lind@example.com', selected: false },
  { tag: 'textfield', role: 'AXTextField', subrole: 'AXSecureTextField', label: 'Password' },
]

/** A long window of a mail program, as the helper prints it. */
function printDump(): string {
  const elements = Array.from({ length: ELEMENTS }, (_, at) => ({
    ...KINDS[at % KINDS.length]!,
    enabled: true,
    win: 0,
    x: 40 + (at % 8) * 120,
    y: 60 + Math.floor(at / 8) * 24,
    w: 110,
    h: 20,
    target: { source: 'ax', id: `B0A274D21C76F6BBA9D3E7D89076C8D6:${at}`, pid: 81234, windowId: 40 },
  }))
  const windows = [{ role: 'AXWindow', id: 40, pid: 81234, rows: ELEMENTS, status: 'ok', partial: false }]
  return JSON.stringify({ ok: true, elements, partial: false, ms: 90, visited: 5000, windows })
}

export default async function measureDump(): Promise<Figure[]> {
  const stdout = printDump()
  const { elementsAtDetailed } = createDumpReader({
    os: { name: 'darwin' },
    readHelper: async () => stdout,
    accessibilityTrusted: () => true,
    isBrowser: () => false,
    pointer: () => ({ x: 0, y: 0 }),
  })
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const { registerStableHandlesForCapture } = createStableHandles()
    const start = performance.now()
    const { elements } = await elementsAtDetailed({ quiet: true })
    registerStableHandlesForCapture(elements)
    scrubVerdictState({ elements })
    times.push(performance.now() - start)
  }
  // The time on an idle machine, estimated from the fastest tenth.
  const undisturbed = times.slice(WARM_UP_ROUNDS).sort((a, b) => a - b)
  return [
    {
      name: `A dump of ${ELEMENTS} elements, read, given its handles and redacted`,
      value: undisturbed[Math.floor(undisturbed.length / 10)]!,
      unit: 'ms',
      limit: 15,
    },
  ]
}
