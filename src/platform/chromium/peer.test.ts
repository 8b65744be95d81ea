/*
 * Joins two peers by an in-memory pair of streams and checks what a caller sees: results, the text
 * of a thrown error, and a rejection once the streams are gone.
 */
import { Duplex } from 'node:stream'
import { expect, it } from 'vitest'
import { connectPeer } from './peer.ts'

interface Sums {
  add(numbers: { a: number; b: number }): number
  fail(): void
  never(): void
}

function pair(): [Duplex, Duplex] {
  // Each end gets the other as a function, because `left` is made before `right` exists.
  const make = (other: () => Duplex) =>
    new Duplex({
      read() {},
      write(chunk, _encoding, done) {
        // Splits the chunk, because a message may arrive in pieces.
        const half = Math.floor(chunk.length / 2)
        other().push(chunk.subarray(0, half))
        other().push(chunk.subarray(half))
        done()
      },
      final(done) {
        // Ending one side's writing ends the other side's reading, as on a socket.
        other().push(null)
        done()
      },
    })
  const left: Duplex = make(() => right)
  const right: Duplex = make(() => left)
  return [left, right]
}

it('carries results and errors, and rejects calls after the connection closes', async () => {
  const [ours, theirs] = pair()
  const asker = connectPeer<object, Sums>(ours, {})
  const answerer = connectPeer<Sums, object>(theirs, {
    add: ({ a, b }) => a + b,
    fail: () => {
      throw new Error('no, “é”')
    },
    // This promise never settles, so the call is still waiting when the streams are destroyed.
    never: () => new Promise<void>(() => {}),
  })
  expect(await Promise.all([asker.call('add', { a: 1, b: 2 }), asker.call('add', { a: 3, b: 4 })])).toEqual([
    3, 7,
  ])
  await expect(asker.call('fail')).rejects.toThrow('no, “é”')
  const cutOff = asker.call('never')
  answerer.close()
  theirs.destroy()
  ours.destroy()
  await expect(cutOff).rejects.toThrow('gone')
  await expect(asker.call('add', { a: 1, b: 1 })).rejects.toThrow('gone')
})
