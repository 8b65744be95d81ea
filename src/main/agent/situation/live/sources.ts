import type { MemoryRow, ServiceRow, Situation } from '../../../../shared/loop/situation.ts'
import type { UserSkill } from '../../../../shared/ranking/relevant-skills.ts'
import type { AgentSessionReading, CalendarEvent, LoopFront, RecentLink, TermTabRow } from '../readers.ts'

/** What other areas contribute to the Situation. Null means that the part is unavailable. */
export interface SituationSources {
  termTabs(): Promise<TermTabRow[] | null>
  /** False while `termTabs` would make the system ask the user. */
  canListTermTabsUnasked(): Promise<boolean>
  shellTabs(): Promise<TermTabRow[] | null>
  /** What the terminal of a process shows, on Windows. */
  consoleText(pid: number, windowTitle?: string): Promise<string | null>
  agentSessions(): Promise<AgentSessionReading[] | null>
  calendarEvents(fromMs: number, toMs: number): Promise<CalendarEvent[] | null>
  inMeeting(): Promise<boolean | null>
  memory(query: string, limit: number): Promise<{ always: string[]; rows: MemoryRow[] } | null>
  /** Which AI tools the user has and prefers. */
  aiEnv(): string | null
  /** How the user works and what they work on. Never waits. */
  blocks(): Pick<Situation, 'habits' | 'threads'>
  saved(): string[]
  services(said: string): Promise<ServiceRow[] | null>
  git(): Promise<Situation['git'] | null>
  location(): Situation['location'] | null
  recentLinks(): Promise<RecentLink[] | null>
  /** Remembered working paths and app knowledge for the ask. */
  knowledge(said: string, front: LoopFront | null): Promise<string | null>
  userSkills(): Promise<UserSkill[]>
  /** The listener runs after each change of a skill and of the account. */
  onUserSkillsChange(listener: () => void): void
  /** Whether music plays that a window may show as paused, because Jarn pauses it while the user speaks. */
  musicOnlyLooksPaused(): boolean
  winOcrWindowText(pid: number): Promise<string | null>
}
