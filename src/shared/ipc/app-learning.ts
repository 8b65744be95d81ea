import type { PromptGuideOutcome, PromptGuideRequest } from '../coding/prompt-guide.ts'

export const APP_LEARNING_IPC = {
  learnBackground: 'jarn:learnBackground',
  writePrompt: 'jarn:writePrompt',
  cancelPrompt: 'jarn:cancelPrompt',
  readSharing: 'jarn:atlasSharing:get',
  writeSharing: 'jarn:atlasSharing:set',
} as const

export interface LearnLookupRequest {
  app: string
  task: string
}

export type LearnLookupReply =
  | { ok: true; text: string }
  | { ok: false; reason: 'bad-request' | 'empty' | 'timeout' | 'signed-out' | 'off' | 'failed' }

declare module './ipc.ts' {
  interface SettingsOps {
    /** Whether the user shares what Jarn learns about applications. */
    [APP_LEARNING_IPC.readSharing]: () => boolean
    /** Returns the value that is stored now. */
    [APP_LEARNING_IPC.writeSharing]: (on: boolean) => boolean
  }
  interface BackgroundOps {
    /** Searches the web for how to do a task in an application. */
    [APP_LEARNING_IPC.learnBackground]: (request: LearnLookupRequest) => LearnLookupReply
    /** Writes a prompt for a coding tool, and copies it. */
    [APP_LEARNING_IPC.writePrompt]: (request: PromptGuideRequest) => PromptGuideOutcome
    /** The prompt that is being written is no longer wanted, and is not copied. */
    [APP_LEARNING_IPC.cancelPrompt]: () => void
  }
}
