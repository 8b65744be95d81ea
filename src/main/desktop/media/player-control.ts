import { scriptTemplate, type TemplateRunResult } from '../scripts/templates.ts'

interface PlayerControlDeps {
  runTemplate(id: string): Promise<TemplateRunResult>
  cancelVoiceMediaResume(app: string): Promise<void>
  isVoiceHoldingPlayer(app: string): boolean
  forgetHeldPosition(app: string): void
}

const templateId = (app: string, verb: string) => `${app.toLowerCase()}.${verb}`

export const isScriptedPlayer = (app: string): boolean => !!scriptTemplate(templateId(app, 'now_playing'))

/** Plays, pauses, skips and reads the music players. */
export function createPlayerControl(deps: PlayerControlDeps) {
  async function runMedia(verb: string, app: string): Promise<TemplateRunResult> {
    const id = templateId(app, verb)
    if (!scriptTemplate(id)) return { ok: false, verified: false, error: 'no-template' }
    if (verb === 'pause') await deps.cancelVoiceMediaResume(app)
    else if (verb !== 'now_playing') deps.forgetHeldPosition(app)
    // Also read before the script, because the hold may end while it runs.
    const wasHeld = deps.isVoiceHoldingPlayer(app)
    const result = await deps.runTemplate(id)
    const isHeld = verb === 'now_playing' && result.verified && (wasHeld || deps.isVoiceHoldingPlayer(app))
    // To the user, a player that was paused only to hear them is still playing.
    return isHeld ? { ...result, out: result.out?.replace(/^paused\t/, 'playing\t') } : result
  }

  return {
    runMedia,

    /** The first of these running players that plays. */
    async playingPlayer(apps: readonly string[]): Promise<string | undefined> {
      const states = await Promise.all(apps.map((app) => runMedia('now_playing', app)))
      return apps.find((_, at) => states[at]?.out?.startsWith('playing\t'))
    },
  }
}
