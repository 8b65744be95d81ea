/*
 * Checks the phrase recognisers against short sample turns and captions. One table drives a single
 * test body, and each row pairs a predicate with texts that it must accept and near misses that it
 * must reject.
 */
import { expect, it } from 'vitest'
import { captionNeedsThePerson } from './captions.ts'
import { isPromptWritingAsk } from './prompt-writing.ts'
import {
  isActionPushback,
  isActionShapedAsk,
  isDeliverableAsk,
  isHowToQuestion,
  isShowMeFollowUp,
} from './turn-shapes.ts'

// The rejected texts share words with the accepted ones, so they pin the edges of a pattern: "Show
// me." stands for an earlier ask, while "Show me my calendar" has an object of its own. Put a new
// edge case in the row of its predicate.
it.each<[string, (text: string) => boolean, yes: string[], no: string[]]>([
  [
    'an ask to act',
    isActionShapedAsk,
    ['Hey, could you open Notes?', "I'm done here. Close Slack.", 'um, send hello in Chat', 'öffne Safari'],
    [
      'How do I open Notes?',
      'Tell me a joke',
      'What time is it?',
      'Go ahead.',
      'Stop.',
      'Translate cat into French',
    ],
  ],
  [
    'a how-to question',
    isHowToQuestion,
    ['How do I export a PDF?', 'Can you show me how to mute Zoom', 'wie kann ich das drucken'],
    ['How are you?', 'How does a rainbow form?', 'Export a PDF'],
  ],
  [
    'pushback',
    isActionPushback,
    ['Yes you can.', 'No, you did it before!', 'Try again in Safari'],
    ['You can have a break', 'Try the blue one', 'Yes'],
  ],
  [
    'a request to be shown',
    isShowMeFollowUp,
    ['Show me.', 'Okay, can you show me how?'],
    ['Show me my calendar'],
  ],
  [
    'an ask for a text',
    isDeliverableAsk,
    ['Draft an email to Sam about Friday', 'I need a prompt for a logo'],
    ['How do I write a cover letter?', 'Open my email'],
  ],
  [
    'an ask to write a prompt',
    isPromptWritingAsk,
    ['Write me a prompt that reviews code', 'A short prompt for a landing page'],
    [
      'What makes a good prompt?',
      'Create a command prompt shortcut',
      'Write a prompt for the tests and send it',
      'Write a prompt in the terminal',
      'Make a prompt library',
      'Write me a prompt reply to this mail',
      'Give me a writing prompt for today',
      'Run the prompt for the tests',
    ],
  ],
  [
    'a caption that needs the person',
    captionNeedsThePerson,
    [
      'I couldn’t find the file',
      'Please keep your hands off the mouse',
      'Which one? ',
      'The page timed out.',
    ],
    ['Opening Notes now.', 'Pleased to report it is saved.', ''],
  ],
])('recognises %s', (_name, test, yes, no) => {
  // Filtering the joined lists catches both kinds of error, and the diff names the text. If "Yes"
  // passed as pushback, four texts would come back instead of three; a missed one would leave two.
  expect([...yes, ...no].filter((text) => test(text))).toEqual(yes)
})
