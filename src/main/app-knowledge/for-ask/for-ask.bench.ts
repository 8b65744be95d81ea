/*
 * Times forAsk against two tools with 1,000 commands apiece and returns two figures with their
 * limits in milliseconds. The Photoshop asks run first and give the typical time. Illustrator
 * isn't asked about until the figures are put together, so its single ask includes building its
 * reference.
 */
import type { Figure } from '../../../../scripts/figure.ts'
import type { KnowledgeRequest } from '../../../shared/ipc/app-knowledge.ts'
import { command, knowledgeOf, packOf, topic } from './known.testing.ts'

const COMMANDS = 1000
const ASKS = 60
const NOUNS = [
  'layer',
  'mask',
  'brush',
  'channel',
  'path',
  'filter',
  'guide',
  'canvas',
  'swatch',
  'histogram',
]
const VERBS = [
  'Merge',
  'Duplicate',
  'Rasterize',
  'Align',
  'Distribute',
  'Sharpen',
  'Soften',
  'Flatten',
  'Mirror',
  'Warp',
]

export default function measureKnowledge(): Figure[] {
  const commands = Array.from({ length: COMMANDS }, (_, at) => {
    const noun = NOUNS[at % NOUNS.length]!
    // The verb changes every ten commands and the pairs repeat after a hundred, so the number
    // keeps the names apart: 123 gives 'Rasterize channel 123'.
    const verb = VERBS[Math.floor(at / NOUNS.length) % VERBS.length]!
    return command(
      `${verb} ${noun} ${at}`,
      `${verb}s the selected ${noun} of the document and keeps a copy`,
      {
        menuPath: ['Layer', `${verb} ${noun}`],
        aliases: [`${noun} ${verb.toLowerCase()}`],
        keys: 'Cmd+Shift+M',
      },
    )
  })
  const topics = NOUNS.map((noun) => topic(`Work with a ${noun}`, { steps: [`Choose Merge ${noun} 1`] }))
  const knowledge = knowledgeOf([
    packOf('photoshop', { commands, topics }),
    packOf('illustrator', { commands, topics }),
  ])
  const request: KnowledgeRequest = {
    ask: 'How do I mask a layer and then merge the brush with the channel of the other document?',
    frontApp: '',
    frontUrl: '',
    purpose: 'computer',
  }
  function askMs(frontApp: string): number {
    const start = performance.now()
    // An ask that finds nothing could be quick and pass the limit without measuring the real work.
    if (!knowledge.forAsk({ ...request, frontApp }).block) throw new Error('Nothing was found for the ask.')
    return performance.now() - start
  }
  // The figure below takes the 31st of these 60 times once sorted, so a slow first ask doesn't
  // decide it.
  const times = Array.from({ length: ASKS }, () => askMs('Adobe Photoshop 2026'))
  return [
    {
      name: 'The first ask about a tool with 1,000 commands',
      value: askMs('Adobe Illustrator 2026'),
      unit: 'ms',
      limit: 50,
    },
    {
      name: 'What is known for an ask, with 1,000 commands',
      value: times.toSorted((one, other) => one - other)[ASKS >> 1]!,
      unit: 'ms',
      limit: 10,
    },
  ]
}
