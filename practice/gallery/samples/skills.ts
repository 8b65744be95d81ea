/*
 * Builds the gallery samples of the skills page, from no skills to fifty. `withSkills` returns a
 * function that answers the list call of the page with generated skills, and `openPage` takes it
 * together with the clicks.
 */
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import { type ListedSkill, SKILLS_IPC } from '../../../src/shared/ipc/skills.ts'
import { type Main, openPage } from './open-page.ts'
import type { Sample } from './sample.ts'

const { memory } = IPC_DOMAIN

/**
 * Covers nested lists, a table with a right-aligned column, a quote and a code block. The last
 * line says itself how its HTML and its `file:` link should come out: as neither bold text nor a
 * link.
 */
const INVOICES = `---
name: invoices
---
# Invoices

How I bill my clients: once a month, in **their** currency.

## Steps

1. Take the hours from \`hours.csv\`
2. Round each day up to a quarter of an hour
   - Travel counts *half*
   - Lunch never counts
3. Use the [template](https://larkspur-goods.com/template)

| Client | Rate | Currency |
| --- | ---: | --- |
| Larkspur Goods | 90 | EUR |
| Harbour Radio | 110 | GBP |

> Never send an invoice on a Friday.

\`\`\`sh
make invoice MONTH=december
\`\`\`

<b>Not bold</b> and [not a link](file:///etc/passwd)`

/**
 * The last kind has no description, which shows once there are four skills.
 */
const KINDS: [string, string][] = [
  ['Invoices', 'How I bill my clients: once a month, in their currency.'],
  ['Commit messages', 'One line in the imperative, no more than 72 characters.'],
  ['Weekly report for the board of the cooperative', 'Every Friday before noon, three points, no figures.'],
  ['Meals', ''],
]

const skills = (count: number): ListedSkill[] =>
  Array.from({ length: count }, (_, index) => {
    // Names repeat after four, so only the id tells skill 0 from skill 4. Skills 1, 4, 7 and so on
    // are paused.
    const [name, description] = KINDS[index % KINDS.length]!
    return {
      id: `skill-${index}`,
      name,
      description,
      content: INVOICES,
      category: 'custom',
      tags: [],
      status: index % 3 === 1 ? 'paused' : 'active',
      updated_at: '2026-12-28T16:20:00Z',
    }
  })

const withSkills = (count: number) => (main: Main) =>
  main.answer(memory, SKILLS_IPC.list, () => skills(count))

const first = '[aria-label="Skills"] button'

/**
 * The second click of the edit sample looks for the label `Invoices`, the name of the skill at
 * index 0. Changing the order of `KINDS` breaks it.
 */
export const SKILLS: Record<string, Sample> = {
  'page skills empty': openPage('skills', withSkills(0)),
  'page skills one': openPage('skills', withSkills(1), [first]),
  'page skills edit': openPage('skills', withSkills(3), [
    first,
    '[aria-label="Invoices"] div button + button',
  ]),
  'page skills fifty': openPage('skills', withSkills(50)),
  'page skills new': openPage('skills', withSkills(2), ['[aria-label="Skills"] > :last-child button']),
}
