/*
 * Builds the state that the parts of a line share, before any of those parts exist. The record and
 * the activity report through the same `Owner`, and the response slot works on the same
 * `UserTurns` that the line exposes. A second instance of either would split that state, so both
 * are created first and passed on.
 */
import { EventChannel } from '../connection/event-channel.ts'
import type { LineState } from '../line.ts'
import type { RealtimeCallbacks, RealtimeOptions } from '../session.ts'
import { Activity } from './activity.ts'
import { ConversationRecord } from './conversation-record.ts'
import { Owner } from './owner.ts'
import { PendingVoiceGoal } from './pending-voice-goal.ts'
import type { RecordStore } from './record-store.ts'
import { ResponseSlot } from './response-slot.ts'
import { UserTurns } from './user-turns.ts'

export function createLineState(
  records: RecordStore,
  { pttMode, sessionId }: RealtimeOptions,
  callbacks: RealtimeCallbacks,
): LineState {
  const owner = new Owner(callbacks)
  const turns = new UserTurns()
  return {
    pttMode,
    owner,
    turns,
    channel: new EventChannel(),
    slot: new ResponseSlot(turns),
    record: new ConversationRecord(records, owner, sessionId),
    goal: new PendingVoiceGoal(),
    activity: new Activity(owner),
  }
}
