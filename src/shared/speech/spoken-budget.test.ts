/*
 * Checks how lines over their word budget are shortened: to the opening sentence, a clause, a fact
 * or a cut between words. The acknowledgement table has a budget of ten words, the question case
 * has 22, and clipAtSentence counts characters instead.
 */
import { expect, test } from 'vitest'
import { clipAtSentence, spokenBudget } from './spoken-budget.ts'

/**
 * Sixteen words: over the acknowledgement budget, yet returned whole because questions are not
 * cut.
 */
const question = 'Do you want me to move all of the old reports into the archive folder now?'

// The rows reach different branches. "Done." has at most two words, so it takes the next sentence
// along. The clause with "40 euros" wins over the first clause, which has no fact. A 12-word
// sentence without a clean cut stays whole, as the limit for that is 15. Longer ones are cut
// before a joiner such as "because", or after ten words with a dangling "in" removed.
test.each([
  ['Done. The file is saved. There is much more that I could tell you.', 'Done. The file is saved.'],
  [question, question],
  ['I opened the folder, and then I looked through all of the files in it.', 'I opened the folder.'],
  [
    'I looked through the whole list, and the cheapest one costs 40 euros, which is fine.',
    'The cheapest one costs 40 euros.',
  ],
  [
    'I am looking through all of the files in the folder now.',
    'I am looking through all of the files in the folder now.',
  ],
  [
    'I am reading the long report because it may hold the numbers that you asked about earlier.',
    'I am reading the long report.',
  ],
  [
    'I am reading every one of the long reports in the folder that you asked about earlier.',
    'I am reading every one of the long reports.',
  ],
  [
    'Once the page loads, I will look for the cheapest flight.',
    'Once the page loads, I will look for the cheapest flight.',
  ],
  [
    'Until Anna answers, I will keep it open, so that you can still change it.',
    'Until Anna answers, I will keep it open.',
  ],
  [
    'When Anna, Ben and Carla have answered, I will book the table.',
    'When Anna, Ben and Carla have answered, I will book the table.',
  ],
  [
    "When the upload finished, the site showed an error — I'm trying it once more with a smaller copy.",
    'When the upload finished, the site showed an error.',
  ],
  [
    "I'm opening the report, which Anna sent on Monday, and then I'll check the numbers.",
    "I'm opening the report.",
  ],
  [
    'I will not delete it before you say so, because Anna may still need the 240 photos.',
    'I will not delete it before you say so.',
  ],
  [
    'If you press Send now, the mail goes to Anna and Sam, which is fine.',
    'If you press Send now, the mail goes to Anna and Sam, which is fine.',
  ],
])('the acknowledgement %j is said as %j', (text, spoken) => {
  expect(spokenBudget(text, 'ack')).toBe(spoken)
})

// Both sentences make 24 words, so the budget of 22 is exceeded and the statement is left out.
test('a long line of the kind "question" is cut to its last question', () => {
  expect(spokenBudget(`I found many old reports in the folder. ${question}`, 'question')).toBe(question)
})

// In the second case no sentence fits, so the cut falls at the last space within 12 characters and
// the comma goes.
test('clipAtSentence keeps whole sentences, or else cuts at a word', () => {
  expect(clipAtSentence('One two. Three four five.', 20)).toBe('One two.')
  expect(clipAtSentence('One two, three four five.', 12)).toBe('One two…')
})
