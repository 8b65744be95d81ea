/*
 * Strips the wrapping from a command so that the tool behind it can be judged. unwrapRunners peels
 * one layer per pass from the front of a word list: a variable assignment, a package manager, env
 * or a package runner. It asks runnerTool about the runner, which also turns known package names
 * into the names of their tools. The caller's array is copied and stays unchanged.
 */
import { isOption, names, programName } from '../shell/word.ts'

const PASSES_MAX = 8
const ASSIGNMENT = /^[A-Za-z_]\w*=/
const RUNNERS = names('npx pnpx bunx')
const TWO_WORD_RUNNER = /^(?:(?:pnpm|yarn) (?:dlx|exec)|npm (?:exec|x)|bun x)$/
const MANAGED_TOOL =
  /^(?:yarn|pnpm|bun) (?:expo|react-native|cap|ionic|flutter|cordova|playwright|cypress|tauri)$/
const TOOL_OF_PACKAGE = new Map([
  ['@expo/cli', 'expo'],
  ['expo-cli', 'expo'],
  ['@react-native-community/cli', 'react-native'],
  ['@capacitor/cli', 'cap'],
  ['@biomejs/biome', 'biome'],
  ['@playwright/test', 'playwright'],
  ['@tailwindcss/cli', 'tailwindcss'],
  ['@angular/cli', 'ng'],
  ['@storybook/cli', 'storybook'],
])

/** For a package runner such as npx: the tool that it runs, and the index of the package among the words. */
export function runnerTool(words: readonly string[]): { tool: string; at: number } | null {
  const name = programName(words[0])
  if (!RUNNERS.has(name) && !TWO_WORD_RUNNER.test(`${name} ${words[1]}`)) return null
  let at = RUNNERS.has(name) ? 1 : 2
  while (isOption(words[at] ?? '')) {
    const option = words[at++]
    if (option === '--') break
    // The value of -p is a word of its own, so it is skipped too: "npx -p typescript tsc" yields
    // tsc at index 3.
    if (option === '-p' || option === '--package') at++
  }
  const packageName = (words[at] ?? '').replace(/(?<=.)@.*$/, '')
  return { tool: TOOL_OF_PACKAGE.get(packageName) ?? packageName, at }
}

/** The words of the tool that a command really runs. */
export function unwrapRunners(command: readonly string[]): string[] {
  let words = [...command]
  // "env A=1 npx expo start" takes two passes to become "expo start"; the third finds nothing to
  // peel and stops.
  for (let pass = 0; pass < PASSES_MAX && words.length > 0; pass++) {
    const name = programName(words[0])
    const runner = runnerTool(words)
    if (ASSIGNMENT.test(words[0]!) || MANAGED_TOOL.test(`${name} ${words[1]}`)) words.shift()
    else if (name === 'env') {
      const at = words.findIndex(
        (word, index) => index > 0 && !word.startsWith('-') && !ASSIGNMENT.test(word),
      )
      words = at < 0 ? [] : words.slice(at)
    } else if (runner) words = [runner.tool, ...words.slice(runner.at + 1)]
    else break
  }
  return words
}
