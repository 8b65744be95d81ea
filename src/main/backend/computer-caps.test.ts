/*
 * Checks that the parsers keep the valid fields of a reply and drop the malformed ones one by one.
 * The capability cases are laid over noEdgeCaps, so each states only its difference from a reply
 * that honours nothing.
 */
import { expect, it } from 'vitest'
import { CAP_AX_ROW_STATE, CAP_FRAME_REFS, CAP_STAGE_TIMINGS } from '../../shared/ipc/backend.ts'
import { noEdgeCaps, parseAppliedEdits, parseEdgeCaps, parseStageTimings } from './computer-caps.ts'

// A flag needs the value true and, if names are listed, its own name among them. The honoured
// names come out in the parser's order.
it.each([
  [
    { frameRefs: true, honoured: [] },
    { frameRefs: true, honoured: [CAP_FRAME_REFS] },
  ],
  [{ frameRefs: true, honoured: [CAP_STAGE_TIMINGS] }, {}],
  [{ frameRefs: 'yes', honoured: [CAP_FRAME_REFS] }, {}],
  [
    { stageTimings: true, honoured: [CAP_AX_ROW_STATE, CAP_STAGE_TIMINGS, 7] },
    { stageTimings: true, honoured: [CAP_STAGE_TIMINGS, CAP_AX_ROW_STATE] },
  ],
  [{ limits: { maxBodyBytes: 99_999 } }, {}],
  [{ limits: { maxBodyBytes: 150_000.7 } }, { maxBodyBytes: 150_000 }],
  ['everything', {}],
])('reads the honoured capabilities from %j', (edgeCaps, read) => {
  expect(parseEdgeCaps({ edgeCaps })).toEqual({ ...noEdgeCaps(), ...read })
})

it('drops malformed fields of an answer', () => {
  expect(parseStageTimings({ timings: { frames: 1.6, model: 0, more: 1 } })).toEqual({ frames: 2, model: 0 })
  for (const timings of [undefined, { frames: 1 }, { frames: 1, model: -1 }])
    expect(parseStageTimings({ timings })).toBeNull()
  // Only the first eight of these ten entries are looked at. The one whose type is 7 is dropped,
  // which leaves the first and six of type y.
  const appliedEdits = [
    { type: 'x'.repeat(70), cleared_tool_uses: -1, cleared_input_tokens: 5.5 },
    { type: 7 },
    ...Array(8).fill({ type: 'y' }),
  ]
  expect(parseAppliedEdits({ appliedEdits })).toEqual([
    { type: 'x'.repeat(60), clearedInputTokens: 5 },
    ...Array(6).fill({ type: 'y' }),
  ])
})
