/*
 * Gathers the modules of the not-yet folder into one object, so that code can receive them
 * together and pick a feature by its key.
 */
import { appKnowledge } from '../not-yet/app-knowledge.ts'
import { audio } from '../not-yet/audio.ts'
import { character } from '../not-yet/character.ts'
import { connectors } from '../not-yet/connectors.ts'
import { daily } from '../not-yet/daily.ts'
import { enhance } from '../not-yet/enhance.ts'
import { loop } from '../not-yet/loop.ts'
import { memory } from '../not-yet/memory.ts'
import { overlay } from '../not-yet/overlay.ts'
import { perception } from '../not-yet/perception.ts'
import { ptt } from '../not-yet/ptt.ts'
import { roadmap } from '../not-yet/roadmap.ts'
import { setup } from '../not-yet/setup.ts'
import { speech } from '../not-yet/speech.ts'
import { stagedAnswers } from '../not-yet/staged-answers.ts'
import { tasks } from '../not-yet/tasks.ts'

export const notYet = {
  ptt,
  overlay,
  audio,
  perception,
  loop,
  connectors,
  character,
  setup,
  tasks,
  appKnowledge,
  daily,
  enhance,
  stagedAnswers,
  roadmap,
  speech,
  memory,
}

/**
 * Derived from the object, so adding or removing an entry changes the type with it, and code that
 * uses a removed key stops compiling.
 */
export type NotYet = typeof notYet
