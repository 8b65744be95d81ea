import type { Frame } from '../../../shared/desktop/frame.ts'
import type { BeatVisual, NamedVisual, WireBeat } from '../../../shared/overlay/beats.ts'
import type { SceneOp } from '../../../shared/overlay/scene/types.ts'
import type { CoachStepCard } from '../../../shared/overlay/step-card.ts'

/** Only beats that are built in code have hooks. A hook that fails makes the run fail. */
export interface ExplanationBeat extends WireBeat {
  /** Replaces `visual` at play time. */
  resolveVisual?(): Promise<BeatVisual | null>
  beforeVisual?(): Promise<void>
  /** Runs after the speech and the reveal. */
  afterVisual?(): Promise<void>
}

export interface BeatTiming {
  beatId: string
  visualAt: number | null
  displayed: boolean
  speechAt: number | null
  declaredSpeechOffsetMs: number
  speechOffsetErrorMs: number | null
  revealMs: number | null
  revealDoneAt: number | null
  revealErrorMs: number | null
  spoken: 'none' | 'speech' | 'fallback' | 'skipped-spatial'
}

/** What beats are drawn and spoken with. None of these rejects: a failure is a result. */
export interface BeatDeps {
  scene(op: SceneOp): Promise<{ displayed: boolean; markIds: string[] }>
  /** Highlights the control, and resolves to its rectangle. */
  highlight(visual: NamedVisual): Promise<Frame | null>
  clearHighlight(): void
  speak(line: string): void
  /** Resolves to whether a voice was heard. */
  speechDone(line: string): Promise<boolean>
  /** Shows a line until the user goes on or has had the time to read it. The signal takes it down. */
  showLine(card: CoachStepCard, signal: AbortSignal): Promise<void>
  stopSpeech(): void
  /** Called after each visual, with whether it is on the screen. */
  onVisual?(displayed: boolean): void
}

export const logBeats = (line: string) => console.log(`[jarn-beats] ${line}`)
