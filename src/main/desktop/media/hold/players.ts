const POSITION_MOVED_S = 2

/** A player that the hold paused, with its position in seconds if it reported one. */
export interface HeldPlayer {
  id: string
  position?: number
}

/** One system's way to pause and resume its media players. No method rejects. */
export interface Players {
  pausePlaying(): Promise<HeldPlayer[]>
  /** Resumes those that the user has not touched since. */
  resume(held: HeldPlayer[]): Promise<void>
  /** Resumes them without checking, through processes that outlive Jarn. */
  resumeAtQuit(ids: string[]): void
}

/** AppleScript prints numbers in the user's locale, which may have a decimal comma. NaN when unreadable. */
export const osaNumber = (text = '') => Number.parseFloat(text.replace(',', '.'))

export const heldPlayer = (id: string, position: number): HeldPlayer =>
  Number.isFinite(position) ? { id, position } : { id }

/** `out` is "state|position". Only the verdict "resume" resumes the player. */
export function judgeResume(out: string | null, pausedAt = Number.NaN) {
  if (!out) return 'unknown'
  const [state, position] = out.split('|')
  if (state === 'playing') return 'user-playing'
  if (state !== 'paused') return 'stopped'
  return Math.abs(osaNumber(position) - pausedAt) > POSITION_MOVED_S ? 'user-moved' : 'resume'
}
