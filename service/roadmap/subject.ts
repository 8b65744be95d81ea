import type { ProjectSurvey } from '../../src/shared/backend/protocol/roadmap.ts'

/** What a roadmap is drawn from: the survey of a folder, or an idea without any code. */
export interface Subject {
  /** The name by which an ask refers to the project. */
  name: string
  survey: ProjectSurvey
  /** Names the packages that match, as evidence. */
  packages(pattern: RegExp): string[]
  /** Names the files that match, as evidence: those of the upper folders first, and no tests. */
  files(pattern: RegExp): string[]
  /** Names some of its tests. */
  tests: string[]
  has(pattern: RegExp): boolean
}

const EVIDENCE_MAX = 3
/** Example code and test data say nothing about the project itself. */
const ASIDE = /(?:^|\/)(?:examples?|fixtures?|__mocks__|samples?)\//i

const TEST_FILE =
  /(?:^|\/)(?:tests?|__tests__|specs?|e2e)\/.+\.\w+$|[._-](?:test|spec)s?\.\w+$|(?:^|\/)test_[^/]+\.py$|Tests?\.swift$|Test\.kt$/i
/** The folders of tests also hold their data. */
const CODE_FILE = /\.(?:[cm]?[jt]sx?|py|rb|php|go|rs|swift|kts?|java|cs|dart|exs?|c|cc|cpp|sh)$/i

const NOTHING: ProjectSurvey = {
  folder: '',
  commit: '',
  branch: '',
  files: [],
  packages: [],
  scripts: [],
  analytics: [],
  isLibrary: false,
  description: '',
  readme: '',
  sites: [],
}

export function subjectOf(name: string, survey = NOTHING): Subject {
  const level = (path: string) => path.split('/').length
  const files = survey.files.filter((path) => !ASIDE.test(path)).sort((a, b) => level(a) - level(b))
  const own = files.filter((path) => !TEST_FILE.test(path))
  return {
    name,
    survey,
    packages: (pattern) =>
      survey.packages
        .filter((each) => pattern.test(each))
        .slice(0, EVIDENCE_MAX)
        .map((each) => `The package ${each}`),
    files: (pattern) => own.filter((path) => pattern.test(path)).slice(0, EVIDENCE_MAX),
    tests: files.filter((path) => TEST_FILE.test(path) && CODE_FILE.test(path)).slice(0, EVIDENCE_MAX),
    has: (pattern) =>
      survey.packages.some((each) => pattern.test(each)) || files.some((path) => pattern.test(path)),
  }
}
