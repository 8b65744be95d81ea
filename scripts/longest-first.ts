import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Small files that take minutes. */
const LONG =
  /(?:app-lessons|background-speech|electron|first-run|memory-sync|permissions|stage|updates|wizard)\.test|(?:gallery|live\/service)\.integration/

/** Starts the largest files first, as Vitest does, and before them those whose size hides how long they take. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const rank = ({ project, moduleId }: TestSpecification) =>
      2 * project.config.sequence.groupOrder - (LONG.test(moduleId) ? 1 : 0)
    return (await super.sort(files)).sort((a, b) => rank(a) - rank(b))
  }
}
