import { refersBack } from '../../../spoken-turns/turn-kinds.ts'
import {
  addsUnsaidLocator,
  consequentialVerbsIn,
  contentWords,
  distinctTargets,
  namesIn,
  occursIn,
  pointerCount,
  targetWords,
} from './word-sets.ts'

const MIN_SHARED_WORDS = 3

/** At least three of the words, and at least 80 percent of them, occur in the text. */
function mostlyIn(words: readonly string[], text: string): boolean {
  const shared = words.filter(occursIn(text)).length
  return shared >= MIN_SHARED_WORDS && shared >= Math.ceil((words.length * 4) / 5)
}

const addsNameOrPlace = (modelAsk: string, userWords: string): boolean =>
  !namesIn(modelAsk).every(occursIn(userWords)) || addsUnsaidLocator(modelAsk, userWords)

/** Whether everything that the model added to the user's words comes from the conversation. */
export function resolvedFromConversation(userWords: string, modelAsk: string, conversation: string): boolean {
  const wasSaid = occursIn(userWords)
  if (!contentWords(modelAsk).some(wasSaid)) return false
  const names = namesIn(modelAsk).filter((name) => !wasSaid(name))
  const added = names.length > 0 ? names : targetWords(modelAsk).filter((word) => !wasSaid(word))
  return added.length > 0 && added.every(occursIn(conversation))
}

/** Whether the model's ask only adds details from the conversation to the offered one: "open a map of Lima". */
export const completesOffer = (offered: string, modelAsk: string, conversation: string): boolean =>
  contentWords(offered).every(occursIn(modelAsk)) &&
  consequentialVerbsIn(modelAsk).every(occursIn(offered)) &&
  resolvedFromConversation(offered, modelAsk, conversation)

/** Whether the model's ask is made of the user's words and can be understood without them. */
export const restatesUserWords = (userWords: string, modelAsk: string): boolean =>
  !refersBack(modelAsk) && !addsNameOrPlace(modelAsk, userWords) && mostlyIn(targetWords(modelAsk), userWords)

/** Whether the model's ask keeps the latest ask and adds little. `said` holds the user's earlier words. */
export function restatesLatestAsk(latest: string, modelAsk: string, said = ''): boolean {
  const userWords = `${latest} ${said}`
  const wasSaid = occursIn(userWords)
  if (addsNameOrPlace(modelAsk, userWords) || pointerCount(modelAsk) > pointerCount(latest)) return false
  if (!mostlyIn(distinctTargets(latest), modelAsk)) return false
  if (!consequentialVerbsIn(modelAsk).every(wasSaid)) return false
  const targets = distinctTargets(modelAsk)
  const added = targets.filter((word) => !wasSaid(word))
  return added.length <= Math.max(2, Math.floor((targets.length * 3) / 10))
}
