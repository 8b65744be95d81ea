/*
 * Checks how confirm cards are worded and how a reply is matched to an earlier offer. `cardOf`
 * fills in a card around the fields that a case names, and `confirmCard` turns it into the written
 * question, the choices, the spoken form and the start of the next page. `confirmDetailOf` is
 * checked on the same kind of card for its title and summary. The last table gives
 * `loopOfferFollowed` a reply, an offer made at time 0 and the current time.
 */
import { describe, expect, it } from 'vitest'
import type { ConfirmCard } from '../../../shared/loop/events.ts'
import { spokenLocations } from '../../../shared/speech/forms/locations.ts'
import { cardOf } from '../outcomes/records.testing.ts'
import { CONFIRM_QUESTION_MAX, confirmCard, confirmDetailOf } from './prompt.ts'
import { loopOfferFollowed } from './replies.ts'

describe('confirmCard', () => {
  // Rows without an effect use the default of `cardOf`, which is worded as a deletion. With 70
  // items in total and two listed, 68 remain to be mentioned. Targets such as w3 and front stay
  // out of the question, while Maria is named. A question on the card wins over its items and is
  // trimmed.
  it.each<[Partial<ConfirmCard>, string]>([
    [{ items: ['~/Docs/a.txt', '~/Docs/b.txt'] }, 'Okay to delete all 2 in ~/Docs: a.txt, b.txt?'],
    [{ items: ['~/Docs/a.txt'] }, 'Okay to delete this: ~/Docs/a.txt?'],
    [{ items: ['a', 'b'], items_total: 70 }, 'Okay to delete all 70: a, b, and 68 more?'],
    [
      { effect: 'send', target: 'Maria', preview: 'See you at 5.' },
      'Okay to send this to Maria: "See you at 5"?',
    ],
    [{ effect: 'send', target: 'w3', preview: '' }, 'Okay to send this?'],
    [{ effect: 'send', target: 'front', preview: '' }, 'Okay to send this?'],
    [{ effect: 'money', preview: 'Cancel the Acme subscription' }, 'Okay to cancel the Acme subscription?'],
    [{ question: ' Post it? ', items: ['a', 'b'] }, 'Post it?'],
  ])('words %j as %s', (fields, question) => {
    expect(confirmCard(cardOf(fields))).toMatchObject({ question, choices: ['Yes', 'No'] })
  })

  it('shows every item exactly once across its pages, each with the question', () => {
    const items = Array.from({ length: 30 }, (_, at) => `~/Drafts/chapter-${at}.txt`)
    const shown: string[] = []
    // `next` is the start of the following page and null on the last one, so the loop walks the
    // pages as repeated "Show more" replies would.
    for (let start: number | null = 0; start !== null; ) {
      const page = confirmCard(cardOf({ items }), start)
      expect(page.question.length).toBeLessThanOrEqual(CONFIRM_QUESTION_MAX)
      // The count must be that of the whole card on each page, since a yes on a later page still
      // covers all 30.
      expect(page.question).toMatch(/Okay to delete all 30.*\?$/)
      expect(page.choices.includes('Show more')).toBe(page.next !== null)
      shown.push(...(page.question.match(/chapter-\d+\.txt/g) ?? []))
      start = page.next
    }
    // Comparing the ordered lists catches an item that is skipped, repeated or cut at a page's
    // edge. The pattern above collects bare file names, so the folder is taken off here too.
    expect(shown).toEqual(items.map((item) => item.replace('~/Drafts/', '')))
  })

  // The spoken form puts the message first and the question last, so that the question is what the
  // user hears before answering.
  it('says the message that is about to be sent', () => {
    const question = 'Send this in Chat (Mara)? "See you at six."'
    expect(confirmCard(cardOf({ effect: 'send', question })).spoken).toBe(
      'Your message: "See you at six." Send this in Chat (Mara)?',
    )
  })

  // `spaced_paths` lists paths that contain a space, where the text alone does not show their end.
  // With it, "~/My Notes/a b.txt" is spoken as "a b.txt" and its folder as "the My Notes folder".
  // In the last row the quoted content is not spoken at all.
  it.each([
    [
      'Write this into ~/Documents/Shopping list.txt? "eggs" Your answer covers changes to all files in ~/Documents.',
      ['~/Documents/Shopping list.txt'],
      'Write this into Shopping list.txt? "eggs" Your answer covers changes to all files in the Documents folder.',
    ],
    [
      'Move ~/My Notes/a b.txt to ~/Old? Your answer covers everything that goes from ~/My Notes to ~/Old.',
      ['~/My Notes', '~/My Notes/a b.txt'],
      'Move a b.txt to the Old folder? Your answer covers everything that goes from the My Notes folder to the Old folder.',
    ],
    [
      'Write ~/My Shop/CLAUDE.md? "Use `tabs`, see ~/My Shop/style.md"',
      ['~/My Shop', '~/My Shop/CLAUDE.md'],
      'Write CLAUDE.md?',
    ],
  ])('names the whole path with a space in %s', (question, spaced_paths, said) => {
    const card = confirmCard(cardOf({ effect: 'change', question, spaced_paths }))
    // The written question must come out unchanged; just the spoken one is shortened.
    expect([card.question, spokenLocations(card.spoken)]).toEqual([question, said])
  })

  it('says that files go to the Trash, and keeps a handle out of the detail', () => {
    const card = cardOf({ items: ['a', 'b', 'c'], target: 't2' })
    const line = 'Want me to move these 3 to the Trash?'
    expect(confirmCard(card).spoken).toBe(line)
    expect(confirmDetailOf(card)).toMatchObject({ title: 'Move to the Trash', summary: line })
    expect(confirmDetailOf(card)).not.toHaveProperty('target')
    // The same items with a question of their own lose the Trash title, because that question need
    // not be about moving files there.
    const question = 'Okay to replace what is in a?'
    expect(confirmDetailOf({ ...card, question }).title).toBe('Confirm deletion')
  })
})

it('names the card after its deletion, whatever the fact to forget tells of', () => {
  // The fact speaks of cancelling a membership, yet the title has to follow the card's effect,
  // which is a deletion.
  const fact = 'I cancelled my gym membership'
  const question = `Okay to forget “${fact}”?`
  const card = cardOf({ tool: 'memory_write', effect: 'delete', preview: fact, items: [fact], question })
  expect(confirmDetailOf(card)).toMatchObject({ title: 'Confirm deletion', summary: question })
})

describe('replies', () => {
  // The first row matches despite the list number, the capital and the full stop. "option 2" picks
  // by position, while "3" lies beyond the two choices. After an hour, the same words no longer
  // count as an answer to the offer.
  it.each([
    ['annual report.', 0, 'a1'],
    ['option 2', 0, 'a1'],
    ['3', 0, ''],
    ['Annual report', 3_600_000, ''],
  ])('loopOfferFollowed(%s) after %i ms returns "%s"', (reply, now, askId) => {
    expect(
      loopOfferFollowed(reply, { askId: 'a1', choices: ['1. Annual report', 'Budget'], at: 0 }, now),
    ).toBe(askId)
  })
})
