import { isAbsolute, join } from 'node:path'
import { entriesOf } from '../../../../storage/read-files.ts'

const DAYS_MAX = 32
const FILES_PER_DAY = 128

export const codexHome = (home: string): string => process.env.CODEX_HOME || join(home, '.codex')

/** What a model is told: a relative path would mean nothing to it. */
export const shownCodexHome = (home: string): string =>
  isAbsolute(codexHome(home)) ? codexHome(home) : join(home, '.codex')

async function foldersIn(folder: string, digits: number): Promise<string[]> {
  const names = (await entriesOf(folder)).map(({ name }) => name)
  return names
    .filter((name) => name.length === digits && /^\d+$/.test(name))
    .sort()
    .reverse()
    .map((name) => join(folder, name))
}

/** The rollouts of each day, the newest day first. Codex keeps them in folders by year, month and day. */
export async function* rolloutDays(root: string): AsyncGenerator<string[]> {
  let days = 0
  for (const year of (await foldersIn(root, 4)).slice(0, 2)) {
    for (const month of await foldersIn(year, 2)) {
      for (const day of await foldersIn(month, 2)) {
        const names = (await entriesOf(day)).map(({ name }) => name)
        const rollouts = names.filter((name) => /^rollout-.*\.jsonl$/.test(name)).sort()
        yield rollouts
          .slice(-FILES_PER_DAY)
          .reverse()
          .map((name) => join(day, name))
        if (++days === DAYS_MAX) return
      }
    }
  }
}
