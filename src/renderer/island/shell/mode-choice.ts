import type { PermissionCardPayload } from '../../../shared/ipc/permissions.ts'
import type { RealtimeLineState } from '../../../shared/island/records.ts'
import type { IslandMode } from '../../../shared/island/sizes.ts'

export interface IslandModeInputs {
  signInFirst?: boolean
  question?: boolean
  permission?: PermissionCardPayload | null
  realtime?: RealtimeLineState | null
  sessionPeek?: string | null
  /** What the user says goes to the answer on screen. */
  answerVoiceOwned?: boolean
  answerCardUp?: boolean
  listening?: boolean
  review?: boolean
  composingReply?: boolean
  /** A spoken reply without extras, which the live voice view shows. */
  ordinaryAnswer?: boolean
  hasAnswer?: boolean
  realtimeActive?: boolean
  realtimeTurnOwns?: boolean
  busy?: boolean
}

/** The user wants to speak. */
const microphoneCardOwnsSurface = ({ permission }: IslandModeInputs) =>
  permission?.missing.some(({ id }) => id === 'mic') ?? false

/** The user asked for clicks or typing. */
const accessibilityCardOwnsSurface = ({ permission }: IslandModeInputs) =>
  permission?.relaunchFor === 'ax' && permission.missing.some(({ id }) => id === 'ax')

function answerReplyOwnsSurface(inputs: IslandModeInputs): boolean {
  const { answerVoiceOwned, answerCardUp, listening, review, realtime } = inputs
  return Boolean(answerVoiceOwned && answerCardUp && (listening || review || realtime?.pttTurnOpen))
}

/** On a line that the user opened, the live voice view shows what is heard. */
function localListeningOwnsSurface({ listening, realtime }: IslandModeInputs): boolean {
  return Boolean(listening) && (realtime?.status !== 'live' || Boolean(realtime.ambient))
}

/** The talk keys are held: the turn is open and still records. */
const holdOwnsSurface = ({ realtime }: IslandModeInputs) =>
  Boolean(realtime?.pttTurnOpen && realtime.capturing)

export function pickIslandMode(inputs: IslandModeInputs): IslandMode {
  const answerMode = inputs.ordinaryAnswer ? 'realtime' : 'answer'
  if (inputs.signInFirst) return 'panel'
  if (inputs.question) return 'question'
  if (microphoneCardOwnsSurface(inputs)) return 'permission'
  const needsAccessibility = accessibilityCardOwnsSurface(inputs)
  if (inputs.sessionPeek && !needsAccessibility) return 'realtime'
  if (answerReplyOwnsSurface(inputs)) return 'answer'
  if (localListeningOwnsSurface(inputs) || holdOwnsSurface(inputs)) return 'listening'
  if (needsAccessibility) return 'permission'
  if (inputs.composingReply && inputs.ordinaryAnswer) return 'panel'
  if (inputs.hasAnswer && !inputs.realtime?.pttTurnOpen) return answerMode
  if (inputs.realtimeActive || inputs.realtimeTurnOwns) return 'realtime'
  if (inputs.listening) return 'listening'
  if (inputs.permission) return 'permission'
  if (inputs.hasAnswer) return answerMode
  return inputs.busy ? 'working' : 'panel'
}
