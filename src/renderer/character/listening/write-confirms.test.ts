/*
 * Checks that an edited connector write takes the queue place of the one it replaces, whichever of
 * its two messages comes first, and stays hidden until its question is there.
 */
import { expect, it } from 'vitest'
import { WriteConfirms, type WriteMessage } from './write-confirms.ts'

const message = (kind: string, id: string, data?: WriteMessage['data']): WriteMessage => ({
  taskId: `connector:${id}`,
  source: 'connector',
  kind,
  text: 'Send it?',
  data,
})
const editedQuestion = message('question', 'a2', { replaces: 'a', edited: true })
const editedResult = message('result', 'a', { decision: 'edited', replacedBy: 'a2' })

it.each([
  ['question', [editedQuestion, editedResult]],
  ['result', [editedResult, editedQuestion]],
])("keeps an edited write's place when its %s arrives first", (_, edit) => {
  const writes = new WriteConfirms()
  const messages = [message('question', 'a'), message('question', 'b'), ...edit]
  // Both orders leave 'a2' ahead of 'b'. The edited question returns false, as it is no new write.
  expect(messages.map((each) => writes.trackWriteConfirm(each))).toEqual([true, true, false, false])
  expect(writes.shown).toBe('connector:a2')
  writes.trackWriteConfirm(message('result', 'a2'))
  expect(writes.shown).toBe('connector:b')
})

it('shows no edited write before its question has been asked', () => {
  const writes = new WriteConfirms()
  for (const each of [message('question', 'a'), message('question', 'b'), editedResult])
    writes.trackWriteConfirm(each)
  // The place of 'a' is held for 'a2', so 'b' does not move up.
  expect(writes.shown).toBeUndefined()
})
