import type { AtlasCommand, AtlasControl, AtlasInput, AtlasTopic } from '../../../../shared/atlas/document.ts'
import { isSuspect } from '../../suspect-text.ts'

const SAME_NAME_MAX = 2

const isClean = (...texts: readonly (string | undefined)[]): boolean =>
  !texts.some((text) => text && isSuspect(text))

const cleanCommand = ({ name, summary, syntax }: AtlasCommand) => isClean(name, summary, syntax)
const cleanControl = ({ label, where, looks }: AtlasControl) => isClean(label, where, looks)
const cleanInput = ({ input, does, context }: AtlasInput) => isClean(input, does, context)
const cleanTopic = ({ title }: AtlasTopic) => isClean(title)

// The test for orders to a model is slow, so it reads only the rows that are about to be shown.

function firstOf<Row>(rows: readonly Row[], max: number, isShown: (row: Row) => boolean): Row[] {
  const shown: Row[] = []
  for (const row of rows) {
    if (shown.length >= max) break
    if (isShown(row)) shown.push(row)
  }
  return shown
}

export const firstControls = (controls: readonly AtlasControl[], max: number) =>
  firstOf(controls, max, cleanControl)
export const firstInputs = (inputs: readonly AtlasInput[], max: number) => firstOf(inputs, max, cleanInput)
export const firstTopics = (topics: readonly AtlasTopic[], max: number) => firstOf(topics, max, cleanTopic)

/** Few commands of one name are kept, so that the variants of one command don't fill the list. */
export function firstCommands(commands: readonly AtlasCommand[], max: number): AtlasCommand[] {
  const counts = new Map<string, number>()
  const isWithinCap = ({ name }: AtlasCommand) => {
    const key = name.toLowerCase()
    const count = (counts.get(key) ?? 0) + 1
    counts.set(key, count)
    return count <= SAME_NAME_MAX
  }
  return firstOf(commands, max, (command) => cleanCommand(command) && isWithinCap(command))
}
