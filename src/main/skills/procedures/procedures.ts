/** How an expert does one kind of work in a project, as a background worker is told it. */
export interface Procedure {
  /**
   * The key by which a selection names a procedure, whatever the goal says: `[{ id: 'slow-page'
   * }]` gives the steps for a slow page even for "fix the failing test". Selections carry it from
   * outside this list, so a changed id no longer matches those that hold the old one. Keep it
   * unique, in lower case with hyphens, since the selection check turns down `Slow`. Without a
   * selection, the place in the list decides: "the checkout test fails sometimes" matches the
   * patterns of `flaky-test` and `failing-test`, and gets the first because it stands earlier.
   */
  id: string
  /**
   * Stands in brackets at the head of the worker's note, before the numbered steps: `slow-page`
   * gives "(A slow page):" and then "1. Measure first". It is therefore a short phrase without a
   * full stop. It has no part in the choice, which goes by `fits` or by the id, so new wording
   * changes only what the worker reads. The tests quote two of these names and have to follow such
   * a change.
   */
  name: string
  /** Goals of this kind. */
  fits: RegExp
  /** The commands in backquotes run in a task without a question to the user. */
  steps: readonly string[]
  /** What shows that the work is done. */
  proof: string
  /** Nothing in the project changes. */
  readOnly?: true
}

/** The first that fits a goal is used, so the special ones stand before the general ones. */
export const PROCEDURES: readonly Procedure[] = [
  {
    id: 'flaky-test',
    name: 'A test that fails now and then',
    fits: /\b(?:flak(?:y|es?|iness)|intermittent(?:ly)?|sometimes (?:fails?|passes)|fails? (?:now and then|sometimes|randomly|every so often|only (?:on|in) ci))\b/i,
    steps: [
      "Run the test alone 20 times and then with its whole file, and count the failures. Use the runner's own option, or a loop such as `sh -c 'for i in $(seq 20); do npm test -- cart.test.ts || echo FAILED; done'`. When it never fails, repeat with several workers, in random order and under load.",
      'Read each failure for what differed: time, order, a shared port, file or database, a promise that nobody awaits, a random value.',
      'Make that cause fail every time: a fixed seed, a fake clock, an injected delay. A cause that you cannot provoke is a guess.',
      'Mend the cause in the code or the fixture. Never add a retry, a longer sleep or a skip.',
    ],
    proof:
      'The provoked failure is gone, and the test passes 50 times in a row where it failed before. Report both counts.',
  },
  {
    id: 'failing-build',
    name: 'A build that fails',
    fits: /\b(?:build|compil(?:e|ation)|bundle|deploy(?:ment)?|ci|pipeline)\b.{0,60}\b(?:fail\w*|broke\w*|red|errors?|crash\w*|stopp?e?d?)\b|\b(?:fix|mend|repair|broken|failing)\b.{0,30}\b(?:build|compile|pipeline|ci)\b/i,
    steps: [
      "Run the project's own build command and read the first error. Later ones mostly follow from it. For a failure on GitHub, read the log there: `gh run list`, then `gh run view ID --log-failed`.",
      'When it builds here, compare the versions of Node.js and the package manager, the lockfile, the variables and the letter case of file names with the place where it fails.',
      'Ask git log what changed last in the named file, its configuration and the lockfile.',
      'Change the least that removes the cause. Do not delete the lockfile, loosen the compiler or silence the error.',
    ],
    proof:
      'The same command ends with exit code 0 after its output folder was deleted, and the tests pass as before.',
  },
  {
    id: 'slow-page',
    name: 'A slow page',
    fits: /\b(?:slow(?:er|ly)?|lag(?:gy|s)?|sluggish|takes (?:too |so )?(?:long|forever|ages)|speed up|faster|performance)\b.{0,60}\b(?:page|site|website|app|screen|load(?:s|ing)?|render\w*|dashboard|list|scroll\w*)\b|\b(?:page|site|website|screen|dashboard)\b.{0,60}\b(?:slow|lag|sluggish|takes (?:too |so )?(?:long|forever|ages))/i,
    steps: [
      'Measure first: build for production, serve that build, and load the page five times with a script. Note the median time, the bytes and the number of requests. If the project has Playwright or Puppeteer, time until the main content shows.',
      'Find where the time goes: the server, the size of scripts and pictures, requests that wait for each other, or renders that repeat.',
      'Mend the largest part only: load later what is not visible, resize pictures, join or cache requests, split the bundle, stop needless renders.',
      'Measure again in the same way. Take a change back that brings no clear gain.',
    ],
    proof: 'The median before and after, measured alike, with the same content on the page.',
  },
  {
    id: 'slow-query',
    name: 'A slow request or query',
    fits: /\b(?:slow|times? out|timing out|timeouts?)\b.{0,60}\b(?:quer(?:y|ies)|endpoint|api|request|database|sql|report)\b|\b(?:quer(?:y|ies)|endpoint|api|request|database)\b.{0,60}\b(?:slow|times? out|timing out|timeouts?|takes (?:too |so )?long)/i,
    steps: [
      'Reproduce it on a local database with many rows, such as 100,000; a small fixture hides the fault. Never try it on a live database. Note the time and the number of queries of one request.',
      'Look for a query in a loop first. Then have a script, with the project’s own connection, print the plan of the slowest query (EXPLAIN), and look for full scans and sorts.',
      'Join the queries of the loop, select fewer columns and rows, or add the index that the plan lacks, as a migration with its way back.',
      'Check that pages, filters and permissions still return the same rows.',
    ],
    proof: 'The time and the query count of the same request before and after, and equal results.',
  },
  {
    id: 'upgrade-dependency',
    name: 'An upgrade of a dependency',
    fits: /\b(?:upgrade|update|bump|migrate)\b.{0,60}\b(?:dependenc\w+|packages?|librar(?:y|ies)|framework|to v?\d|react|next|vue|node|typescript|python|rails|django)\b/i,
    steps: [
      'Run the tests before anything else, so that old failures are known.',
      "Read the release notes of each major version in between, and search the project for what they changed or removed. Use the library's own codemod if there is one.",
      'Upgrade one major version at a time with the package manager, so that the lockfile follows. Keep packages that belong together in step.',
      'Mend what the compiler and the tests show. Then use the feature once, because types do not show changed behaviour.',
    ],
    proof:
      'Build, types and tests pass as before, the lockfile holds the new version once, and the report lists what changed for users.',
  },
  {
    id: 'vulnerable-dependency',
    name: 'A security warning about a dependency',
    fits: /\b(?:vulnerabilit(?:y|ies)|security (?:alert|warning|advisory|update)s?|cve-\d+|npm audit|dependabot)\b/i,
    steps: [
      "Read the advisory: the affected versions, and what an attacker needs. List every copy in the lockfile with the package manager's own command.",
      'Find whether the project reaches the faulty part, so that the report can say how urgent it is.',
      'Raise the package that the project names itself. Pin a deeper one only when its parent has no newer version, and note why.',
      'Never run a forced fix: it can change major versions of everything.',
    ],
    proof:
      'The audit no longer lists the advisory, no copy of the affected version is left, and the tests pass.',
  },
  {
    id: 'type-errors',
    name: 'Type or lint errors',
    fits: /\b(?:type(?:script)? errors?|tsc|type[- ]?check\w*|lint(?:er|ing)?(?: errors?| warnings?)?|eslint|mypy|any types?)\b/i,
    steps: [
      'Run the checker and group the errors by their cause. One wrong type often explains dozens.',
      'Mend the shared type at its source, and check what the values really are at run time.',
      'Where the checker has found a real fault, mend the fault and not only its type.',
      'Add no "any", no cast and no comment that switches a rule off, unless you can say why it is right.',
    ],
    proof: 'The checker reports nothing, with unchanged settings, and the tests pass.',
  },
  {
    id: 'regression',
    name: 'Something that used to work',
    fits: /\b(?:used to work|worked (?:before|yesterday|last week|until)|stopped working|no longer works|(?:find|which|what) (?:the )?(?:commit|change) (?:that )?(?:broke|caused)|(?:was|were) (?:right|fine|ok) (?:before|yesterday|last)|since (?:the|my|our|yesterday|last)|regression|bisect)\b/i,
    steps: [
      'Write the smallest script that shows the fault, in a new file, and check that it fails now.',
      'Find the commit that broke it before you change anything else: `git bisect start HEAD GOOD`, where GOOD is a commit or tag at which it worked, then `git bisect run node repro.mjs`, then `git bisect reset`. The script exits with 125 for a commit that it cannot judge.',
      'Read why the commit changed it. Keep what it was made for, and mend the side effect.',
      'Keep the script as a test where the project has tests of that kind.',
    ],
    proof: 'The test fails at the commit that broke it and passes now. Name that commit in the report.',
  },
  {
    id: 'crash',
    name: 'A crash or an error message',
    fits: /\b(?:crash\w*|exceptions?|stack ?traces?|traceback|throws?|undefined is not|cannot read propert\w+|null pointer|segfault|error (?:message|when|on|in)|500 error)\b/i,
    steps: [
      'Reproduce it with the input of the report. Read the stack from the first line that is the project’s own.',
      'Go back to where the wrong value came from. The line that throws is mostly not the faulty one.',
      'Mend the cause, and look for the same mistake elsewhere. A check that hides the error loses data quietly.',
      'Write a test with the input that crashed.',
    ],
    proof:
      'The new test fails without the change and passes with it, and the steps of the report no longer crash.',
  },
  {
    id: 'failing-test',
    name: 'A failing test',
    fits: /\b(?:fail\w*|broken|red|fix|mend|repair)\b.{0,40}\b(?:tests?|specs?|suite)\b|\b(?:tests?|specs?|suite)\b.{0,40}\b(?:fail\w*|broken|red)\b/i,
    steps: [
      'Run the failing test alone and read the difference between what it expects and what it gets.',
      'Decide from the code, its history and its callers which of the two is right. Mostly it is the test.',
      'Change the code. Change the test only when the wanted behaviour has changed, and say so in the report.',
      'Run the whole suite, because the mend can break a neighbour.',
    ],
    proof: 'The test passes for the right reason, and the whole suite as well. Report the numbers.',
  },
  {
    id: 'add-tests',
    name: 'New tests',
    fits: /\b(?:add|write|more|missing|increase|improve)\b.{0,40}\b(?:tests?|test coverage|coverage|specs?)\b/i,
    steps: [
      'Read two of the project’s tests and follow their tools, names and places.',
      'Test what users rely on: the main path, the errors that happen, and the borders. Call the public functions.',
      'Break the code on purpose for each test, check that the test notices, and put the code back.',
      'Where the goal wants nothing but tests, mend no behaviour on the way, and report a fault that you find.',
    ],
    proof: 'Each new test has failed once against broken code and passes now, three times in a row.',
  },
  {
    id: 'detect-stack-from-repo',
    name: 'What a project is made of',
    fits: /\b(?:what (?:tech(?:nology)?|stack|framework|languages?)|tech stack|which (?:framework|languages?|database)|how is (?:it|this|the (?:project|app|repo)) (?:built|structured|organi[sz]ed))\b/i,
    steps: [
      'Read the manifest and lockfiles, the build and deployment files and the folder names. The readme may be out of date.',
      'Name language, framework, data, tests, build and hosting, each with the file that shows it and its version.',
      'Tell what is used from what is only installed: search for the imports.',
    ],
    proof: 'Each statement names its file. What no file shows is called unknown.',
    readOnly: true,
  },
]
