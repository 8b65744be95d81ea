import type { CoachRun } from './run.ts'

/** What the application's documentation says about the ask. Empty when nothing is known. */
export async function howToNotes({ jarn }: Pick<CoachRun, 'jarn'>, ask: string, app = ''): Promise<string> {
  const request = { ask, frontApp: app, frontUrl: '', purpose: 'howto' } as const
  return (await jarn.atlasKnowledgeForAsk(request).catch(() => null))?.block ?? ''
}
