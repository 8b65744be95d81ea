/*
 * Ranks the terms from every source into one vocabulary, then picks from it for a single
 * recording. Order carries the priority in both steps, because boundKeyterms gets one flat list
 * and a maximum. The full list is built rarely and kept up to 500 terms, so that a recording can
 * move a low-ranked term forward when the user has just mentioned it.
 */
import { boundKeyterms, VOCABULARY_MAX } from '../../../../shared/voice/vocabulary-term.ts'
import { localizedAppNames } from './localized-apps.ts'
import { mineEntities } from './mine-entities.ts'
import { looksNonDictionary } from './non-dictionary.ts'

const VOCABULARY_FULL_MAX = 500
/** So many of the world's names rank above the user's said terms and memories. */
const WORLD_HEAD = 15

type Source =
  | 'contextApps'
  | 'installedApps'
  | 'projectNames'
  | 'learnedTerms'
  | 'worldNames'
  | 'saidTerms'
  | 'memoryEntities'
  | 'memoryTexts'
  | 'workspaceNames'
  | 'savedDestinations'
  | 'siteNames'

export type VoiceVocabularyInputs = Partial<Record<Source, readonly string[]>> & { locale?: string }

/**
 * Spaces go first, so "Activity Monitor" becomes "ActivityMonitor" and counts as unusual, while a
 * plain word such as "Calendar" is left out.
 */
const unusualNames = (names: readonly string[] = []) =>
  names.filter((name) => looksNonDictionary(name.replace(/\s/g, '')))

/** The full vocabulary. Earlier terms matter more. */
export function buildVoiceVocabulary(inputs: VoiceVocabularyInputs): string[] {
  const { installedApps = [], worldNames = [], memoryTexts = [], locale = '' } = inputs
  // The position in this list is the rank. World names are split: the first 15 stand before the
  // said terms, the rest after the saved destinations.
  const sources = [
    inputs.contextApps,
    localizedAppNames(installedApps, locale),
    inputs.projectNames,
    inputs.learnedTerms,
    worldNames.slice(0, WORLD_HEAD),
    inputs.saidTerms,
    inputs.memoryEntities,
    mineEntities(memoryTexts),
    inputs.workspaceNames,
    inputs.savedDestinations,
    worldNames.slice(WORLD_HEAD),
    unusualNames(installedApps),
    unusualNames(inputs.siteNames),
  ]
  const terms = sources.flatMap((source) => source ?? [])
  return boundKeyterms(terms, { max: VOCABULARY_FULL_MAX })
}

/** The terms to send with one recording: those mentioned recently first, then the apps in use. */
export function vocabularyForHold(
  full: readonly string[],
  { max = VOCABULARY_MAX, recent = [] as string[], contextApps = [] as string[] } = {},
): string[] {
  const recentText = recent.join(' ').toLowerCase()
  const apps = new Set(contextApps.map((app) => app.toLowerCase()))
  // This is a plain substring search, so terms under three characters are skipped; they would turn
  // up inside unrelated words.
  const mentioned = full.filter((term) => term.length >= 3 && recentText.includes(term.toLowerCase()))
  const inContext = full.filter((term) => apps.has(term.toLowerCase()))
  // The apps in use are added by name as well, since an app opened after the last build may be
  // absent from the full list.
  return boundKeyterms([...mentioned, ...inContext, ...contextApps, ...full], { max })
}
