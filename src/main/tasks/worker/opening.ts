interface Opening {
  goal: string
  /** The folder in which the worker works. */
  root: string
  /** The test file that the goal means. */
  testFile?: string
  /** Each begins with a space or a line break. */
  notes: readonly string[]
}

/** The first message of a task in a project. */
export function openingMessage({ goal, root, testFile, notes }: Opening): string {
  const test = testFile ? ` The test file that the goal means is ${testFile}.` : ''
  return `${goal}\n\nProject root: ${root}. Use this absolute root wherever a program needs an absolute path; the file tools take paths from it.${test}${notes.join('')}`
}
