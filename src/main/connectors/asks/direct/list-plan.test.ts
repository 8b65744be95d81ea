/*
 * Pins down which asks count as a plain list or count, and which of the three flags each one sets.
 * The last group must give undefined, since a wrong plan would answer a different question.
 */
import { expect, it } from 'vitest'
import { planDirectList } from './list-plan.ts'

const plan = (ask: string) =>
  planDirectList({ nouns: ['issue', 'ticket'] }, { id: 'linear', name: 'Linear' }, ask)

/**
 * Makes one case of each line. The trim drops the blank start, which would otherwise become an
 * empty ask.
 */
const asks = (text: string) => text.trim().split(/\n\s*/)

it.each(
  asks(`
    how many open issues are in Linear
    What's the number of open issues in Linear?
    Hey Jarn, how many unresolved tickets remain?
    so how many open tickets have we got
    are there any open issues in my Linear workspace
    could you count the open issues for me
    can you show me the open issues please
    which issues are still open
    open issues in linear`),
)('counts everything that is open for "%s"', (ask) => {
  expect(plan(ask)).toEqual({ mine: false, has: false, open: true })
})

it.each(
  asks(`
    count my issues
    any tickets assigned to me?
    which issues are on my plate
    what tickets am I assigned
    pull up my Linear tickets
    any tickets for me
    what's in my issue list
    what do my issues look like
    run me through my tickets`),
)('lists the user\'s own for "%s"', (ask) => {
  expect(plan(ask)).toEqual({ mine: true, has: false, open: false })
})

// `mine` stays false because the wording alone can't settle it: the read decides once it sees
// whether the tool can narrow to the user.
it.each([
  'How many issues do I have?',
  'tell me how many tickets I’ve got',
  'do I have any issues in Linear',
])('takes "%s" for the user\'s own where the service knows them', (ask) =>
  expect(plan(ask)).toEqual({ mine: false, has: true, open: false }),
)

// Some of these fail on one word, such as "closed" or "today". Others use plain words throughout:
// "open my issues in Linear" asks to open something, and "how many issues are assigned" doesn't
// say to whom.
it.each(
  asks(`
    closed issues in Linear
    how many issues are not open
    issues from 2024
    issues from me
    issues assigned to Bob
    how many issues are assigned
    how many issues mention pricing
    any issues with Linear
    why do I have open issues
    issues due today
    my team's issues
    what's my latest issue
    which issues have I opened
    open the issue
    open my issues in Linear
    open issue 42
    create an issue
    what's in Linear`),
)('leaves "%s" to the model', (ask) => {
  expect(plan(ask)).toBeUndefined()
})
