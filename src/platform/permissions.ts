import type { Page } from './pages.ts'

export interface Permissions {
  /** "granted", "denied", "restricted", "not-determined" or "unknown", as the system has it for this process. */
  mediaStatus(kind: 'microphone' | 'screen'): string
  /** Raises the system's prompt where it has never asked; resolves whether the microphone may be used. */
  askForMicrophone(): Promise<boolean>
  /** Whether this process may control other applications; `prompt` lets the system ask. */
  trustedForAccessibility(prompt: boolean): boolean
  /**
   * Sets the callbacks that decide the pages' permission requests and checks: "media" for the microphone alone,
   * "camera", "notifications" and so on.
   */
  decide(
    asked: (page: Page, permission: string, answer: (granted: boolean) => void) => void,
    checked: (page: Page | null, permission: string) => boolean,
  ): void
}
