import { expect, it } from 'vitest'
import { plainReply } from './plain-reply.ts'

it.each([
  ['yes', 'Yes, please | ja | oui | ok, do it | delete them | yes, move it to the trash'],
  ['no', "No, thanks | nein | don't | please don't delete it"],
  ['wait', 'wait | one moment | no, hold on'],
  [
    null,
    'delete this one | only the first two | looks good to me | ok? | yes, but keep the newest | send it',
  ],
])('reads as %s: %s', (meaning, replies) => {
  const read = replies.split(' | ').map((reply) => [reply, plainReply(reply, ['delete', 'move'])])
  expect(read).toEqual(replies.split(' | ').map((reply) => [reply, meaning]))
})
