import type { SettingsPatch } from '../../../shared/backend/protocol/user-choices.ts'
import { isUseCaseId, USE_CASE_IDS, type UseCaseId } from '../../../shared/backend/use-cases.ts'
import { asModelTier, type ModelTier, VALID_TIERS } from '../../../shared/ipc/backend.ts'
import { z } from '../backend/schema.ts'
import type { VibeMemory } from './vibe-memory.ts'

const VOICE_STYLES = ['chill', 'energetic'] as const

interface Switches {
  autopilot: boolean
  proactive: boolean
  quietHours: boolean
  /** Absent until the account has a value: this machine's privacy gate then stays as it is. */
  screenCapture?: boolean
  /** The same. */
  axControl?: boolean
}

/** The settings that follow the account across machines. Null means never set. */
export interface UserSettings extends Switches {
  character: string | null
  useCase: UseCaseId | null
  voiceStyle: (typeof VOICE_STYLES)[number] | null
  modelTier: ModelTier | null
}

const SETTINGS_DEFAULTS: Switches = { autopilot: false, proactive: true, quietHours: false }

const flag = z.boolean().optional().catch(undefined)
const SettingsRow = z.object({
  character: z.string().min(1).nullable().catch(null),
  use_case: z.enum(USE_CASE_IDS).nullable().catch(null),
  voice_style: z.enum(VOICE_STYLES).nullable().catch(null),
  model_tier: z.enum(VALID_TIERS).nullable().catch(null),
  autopilot: flag,
  proactive_enabled: flag,
  quiet_hours: flag,
  screen_capture_enabled: flag,
  ax_control_enabled: flag,
})
const SettingsReply = z.object({ settings: SettingsRow })

/** A switch whose value is missing or can't be read stays as it was. */
function readSettings(body: unknown, before: Switches): UserSettings | undefined {
  const row = SettingsReply.safeParse(body).data?.settings
  return (
    row && {
      character: row.character,
      useCase: row.use_case,
      voiceStyle: row.voice_style,
      modelTier: row.model_tier,
      autopilot: row.autopilot ?? before.autopilot,
      proactive: row.proactive_enabled ?? before.proactive,
      quietHours: row.quiet_hours ?? before.quietHours,
      screenCapture: row.screen_capture_enabled ?? before.screenCapture,
      axControl: row.ax_control_enabled ?? before.axControl,
    }
  )
}

const isOn = (value: unknown) => (value === undefined ? undefined : value === true)

/** Converts a change to the backend's fields. Undefined values are not sent. */
function toBackend(change: Partial<UserSettings>): SettingsPatch {
  const { character = null, useCase, voiceStyle, modelTier } = change
  return {
    character: Object.hasOwn(change, 'character') ? character : undefined,
    use_case: useCase === null || isUseCaseId(useCase) ? useCase : undefined,
    voice_style: VOICE_STYLES.find((known) => known === voiceStyle),
    model_tier: asModelTier(modelTier),
    autopilot: isOn(change.autopilot),
    proactive_enabled: isOn(change.proactive),
    quiet_hours: isOn(change.quietHours),
    screen_capture_enabled: isOn(change.screenCapture),
    ax_control_enabled: isOn(change.axControl),
  }
}

export interface UserSettingsDeps {
  /** Remembers the tier for this page's calls. */
  noteModelTier(tier: ModelTier): void
  /** Sends the tier to the main process. */
  setModelTier(tier: ModelTier): Promise<unknown>
}

export function createUserSettings(memory: VibeMemory, { noteModelTier, setModelTier }: UserSettingsDeps) {
  const settings = memory.remember<UserSettings>()

  function applyModelTier(tier: ModelTier): void {
    noteModelTier(tier)
    void setModelTier(tier).catch(() => {})
  }

  return {
    /** Returns undefined while the account's settings are unknown. */
    async fetchUserSettings(): Promise<UserSettings | undefined> {
      let heard: UserSettings | undefined
      const read = await memory.read(settings, { route: '', body: { op: 'get_settings' } }, (body) => {
        heard = readSettings(body, settings.last?.value ?? SETTINGS_DEFAULTS)
        return heard
      })
      // A cached value may be older than the current tier.
      if (read === heard && read?.modelTier) applyModelTier(read.modelTier)
      return read
    },

    /** Returns false when the backend did not store the change, which the user should be told. */
    async saveUserSettings(change: Partial<UserSettings>): Promise<boolean> {
      const patch = toBackend(change)
      if (Object.values(patch).every((value) => value === undefined)) return false
      if (change.modelTier && patch.model_tier) applyModelTier(change.modelTier)
      const reply = await memory.change(settings, { route: '', body: { op: 'set_settings', patch } })
      return reply !== undefined && Object(reply).ok !== false
    },
  }
}
