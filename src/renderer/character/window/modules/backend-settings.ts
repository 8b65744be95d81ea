import type { UseCaseId } from '../../../../shared/backend/use-cases.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { PageChoices } from '../../../shared/user-settings/page-choices.ts'

interface BackendSettingsDeps {
  jarn: Pick<
    Window['jarn'],
    | 'getVoice'
    | 'setVoice'
    | 'getUseCase'
    | 'setUseCase'
    | 'adoptCharacter'
    | 'onUseCaseChanged'
    | 'onAuthChanged'
  >
  choices: Pick<PageChoices, 'fetchUserSettings' | 'saveUserSettings' | 'fetchUserSavedUrls'>
}

/**
 * Brings this machine's voice style and use case in line with the account's, at start and after each sign-in, and its
 * character where none was chosen here.
 */
export function mountBackendSettings({ jarn, choices }: BackendSettingsDeps): () => void {
  /** The use case that was just taken from the backend. Its change event must not be saved back. */
  let hydrated: UseCaseId | null = null
  let generation = 0

  async function hydrate(): Promise<void> {
    generation += 1
    const own = generation
    const [settings, voice, useCase] = await Promise.all([
      choices.fetchUserSettings(),
      jarn.getVoice().catch(() => null),
      jarn.getUseCase().catch(() => null),
      // Fills the cache from which each ask takes its places.
      choices.fetchUserSavedUrls(),
    ])
    if (own !== generation || !settings) return
    const { voiceStyle, character } = settings
    if (character) withoutWaiting(() => jarn.adoptCharacter(character))
    if (voiceStyle && voiceStyle !== voice) withoutWaiting(() => jarn.setVoice(voiceStyle))
    if (settings.useCase && settings.useCase !== useCase) {
      hydrated = settings.useCase
      await jarn.setUseCase(settings.useCase)
    }
  }

  const release = releaseAll(
    jarn.onUseCaseChanged((useCase) => {
      const isEcho = useCase === hydrated
      hydrated = null
      if (useCase && !isEcho) withoutWaiting(() => choices.saveUserSettings({ useCase }))
    }),
    jarn.onAuthChanged(() => withoutWaiting(hydrate)),
    () => {
      generation += 1
    },
  )
  withoutWaiting(hydrate)
  return release
}
