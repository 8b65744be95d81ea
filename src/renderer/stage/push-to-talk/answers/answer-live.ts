/*
 * Answers questions that the user asks aloud during setup. It describes the user's step, main use
 * and talk keys in a short text and sends that with the question through the shared answer call.
 * The reply is then shaped for speech by personaReply. A failed call, an empty reply and a thrown
 * error all end in the same fixed line, so the caller has something to say in each case.
 */
import { USE_CASE_OPTIONS, type UseCaseId } from '../../../../shared/backend/use-cases.ts'
import type { SceneId } from '../../../../shared/setup/scenes.ts'
import type { PttTrigger } from '../../../../shared/voice/ptt-trigger.ts'
import { createAnswerCall } from '../../../shared/ask-routing/answer-call.ts'
import { talkKeys } from '../../../shared/spoken-lines/key-names.ts'
import { personaReply } from './persona-reply.ts'

const NO_ANSWER_LINE = 'I could not look that up just now. Ask me again when we are done here.'

/**
 * A scene without an entry here is described as a short demo.
 */
const PLACES: Partial<Record<SceneId, string>> = {
  setup: 'the setup card: signing in, the name, privacy, and the permissions',
  keys: 'trying the keys to talk',
  character: 'choosing the looks of Jarn',
  'use-case': 'choosing what Jarn helps with the most',
  tour: 'a tour of the controls of the notch',
}

/** Where the user was when they asked. */
interface QuestionPlace {
  scene: SceneId | null
  useCase: UseCaseId | null
  trigger: PttTrigger
}

/**
 * A null scene counts as the setup card. If no use case is chosen, its sentence is undefined and
 * the filter drops it, so the text has no gap.
 */
function onboardingAnswerContext({ scene, useCase, trigger }: QuestionPlace): string {
  const place = PLACES[scene ?? 'setup'] ?? 'a short demo of what Jarn can do'
  const use = USE_CASE_OPTIONS.find(({ id }) => id === useCase)?.label
  return [
    'The user is in the first-run setup of Jarn, a desktop assistant that people talk or type to, and asked this aloud.',
    `They are at this step: ${place}.`,
    use && `They mainly use Jarn for: ${use}.`,
    `To talk to Jarn, they hold ${talkKeys(trigger).written}.`,
    'Answer in one or two short spoken sentences.',
  ]
    .filter(Boolean)
    .join(' ')
}

/** Answers questions that the user asks during setup. */
export function createLiveAnswers({ jarn }: Pick<Window, 'jarn'>) {
  const { callAnswerEdge } = createAnswerCall({
    answerBridge: jarn.answer,
    // Without a session there is no identity, and the call receives undefined.
    resolveIdentity: async () => ((await jarn.getSession()) ? { model: '' } : undefined),
    // No memory or attachments go along with a setup question, so these functions return empty
    // results and clearing does nothing.
    personalContextForAsk: async () => ({ memory: '' }),
    legacyMemoryFields: async () => ({}),
    fetchAttached: async () => ({ text: '', images: [] }),
    clearAttachments() {},
  })

  /** Never rejects. */
  return async (question: string, place: QuestionPlace): Promise<string> => {
    // The context is also built inside the try, so an error there leads to the fixed line too.
    try {
      const { success, say, answer } = await callAnswerEdge({
        ask: question,
        projectContext: onboardingAnswerContext(place),
        recentConversation: [],
        attachments: '',
        keepAttachedTray: true,
      })
      // The spoken form is preferred to the full answer. personaReply can return an empty text,
      // for example for a code block alone, and then the fixed line is used.
      return (success && personaReply(say || answer)) || NO_ANSWER_LINE
    } catch (error) {
      console.warn('[jarn-stage] a question got no answer:', error)
      return NO_ANSWER_LINE
    }
  }
}
