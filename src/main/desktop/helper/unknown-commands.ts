import type { ChildProcess } from 'node:child_process'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { HelperRunError, type RunHelper } from './run-result.ts'

/** With this code the helper ends when it doesn't know its command. */
const UNKNOWN_CODE = 2

const isUnknown = (error: unknown) =>
  error instanceof HelperRunError &&
  error.code === UNKNOWN_CODE &&
  asObject(parseJson(error.stdout))?.error === 'unknown-command'

/** Remembers what this system's helper can't do, so that it is started for that only once. */
export function createUnknownCommands() {
  /** The helper's refusals, by the commands. */
  const refusals = new Map<string, unknown>()

  function add(word: string, refusal?: unknown): void {
    if (!word || refusals.has(word)) return
    refusals.set(word, refusal)
    console.warn(`[jarn-helper] this helper has no "${word}"; it is not started for that again`)
  }

  return {
    has: (word: string) => refusals.has(word),

    /** Watches a persistent helper, whose command is its first argument. */
    follow<Child extends ChildProcess>(child: Child): Child {
      child.once('exit', (code) => code === UNKNOWN_CODE && add(child.spawnargs?.[1] ?? ''))
      return child
    },

    /** Makes a run of an unknown command fail as it did at first. */
    refuse:
      (run: RunHelper): RunHelper =>
      async (args, options) => {
        const [word = ''] = args
        const refusal = refusals.get(word)
        if (refusal) throw refusal
        try {
          return await run(args, options)
        } catch (error) {
          if (isUnknown(error)) add(word, error)
          throw error
        }
      },
  }
}
