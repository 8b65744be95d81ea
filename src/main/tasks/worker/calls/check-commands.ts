/** Recognises the commands that check a project, also inside a shell line such as `bash -c "npm test | tail"`. */

const CHECK_KINDS = ['test', 'types', 'lint', 'build'] as const
export type CheckKind = (typeof CHECK_KINDS)[number]

/** Programs that only read or move files, whose arguments may well name a test or a build. */
const NO_CHECK =
  /^(?:\S*[\\/])?(?:ls|cat|head|tail|less|wc|rg|grep|egrep|fgrep|ag|ack|find|fd|git|gh|cd|cp|mv|rm|mkdir|touch|chmod|ln|du|diff|which|echo|printf|sed|awk|jq|curl|wget|open|ssh|ps|kill|pkill|sleep|test)(?:\s|$)/
const INSTALLS =
  /^(?:npm|pnpm|yarn|bun|pip3?|brew|cargo|gem|composer|(?:npx )?playwright) (?:i|install|ci|add|update|uninstall|remove)\b/

/** The first that matches names the kind: "npm run test:build" is a test. */
const KINDS: Record<CheckKind, RegExp> = {
  test: /(?:^|[^a-z])(?:tests?|specs?|vitest|jest|pytest|mocha|ava|playwright|cypress|rspec|phpunit|ctest|unittest|e2e)(?![a-z])/i,
  types: /(?:^|[^a-z])(?:vue-tsc|tsc|type-?check|check-types|types|mypy|pyright)(?![a-z])/i,
  lint: /(?:^|[^a-z])(?:lint|eslint|biome|oxlint|prettier|stylelint|ruff|flake8|pylint|rubocop|golangci-lint|clippy|swiftlint)(?![a-z])/i,
  build: /(?:^|[^a-z])(?:build|compile|assemble|xcodebuild|webpack|rollup|tsup|make|ninja)(?![a-z])/i,
}

const SHELL = /^(?:\S*\/)?(?:ba|z)?sh$/
const RUNS_LINE = /^-\w*c$/
const SHELL_LINE = /^(?:\S*\/)?(?:ba|z)?sh (?:-\w+ )*?-\w*c (.+)$/s
const JOINT = /(&&|\|\||(?<![<>])&?[;|\n]&?)/
const QUOTED = /"(?:\\.|[^"\\])*"|'[^']*'/gs
/**
 * Programs that end before they have read everything, which makes the one in front of them fail, and "yes", which
 * always ends this way.
 */
const STOPS_READING = /^(?:head|less|more|grep -\w*[qm]|yes)(?:\s|$)/
/** The line ends here with a failure's exit code: "npm test || exit 1", "npm test; exit $?". */
const PASSES_FAILURE_ON = /^exit (?:[1-9]|"?\$\?)/
const STOPS_AT_FAILURE = /^set -\w*e/

const isCheck = (program: string) =>
  !NO_CHECK.test(program) && !INSTALLS.test(program) && CHECK_KINDS.some((kind) => KINDS[kind].test(program))

/** The commands of a shell line, with what joins them at the odd places. Nothing in quotes joins commands. */
const partsOf = (line: string) =>
  line
    .replace(QUOTED, (text) => text.replace(/[&;|\n]/g, ' '))
    .split(JOINT)
    .map((part) => part.trim())

const hasEarlyEnd = (parts: readonly string[]) => parts.some((part) => STOPS_READING.test(part))

export function checkKindOf(command: string): CheckKind | undefined {
  const line = SHELL_LINE.exec(command)?.[1]
  const checks = (line === undefined ? [command] : partsOf(line)).filter(isCheck).join('\n')
  return CHECK_KINDS.find((kind) => KINDS[kind].test(checks))
}

/** Whether a shell line can end with exit code 0 although its check failed. */
export function hidesFailure(command: string, isPipeChecked: boolean): boolean {
  const parts = partsOf(SHELL_LINE.exec(command)?.[1] ?? '')
  const kind = checkKindOf(command)
  const last = parts.findLastIndex((part) => checkKindOf(part) === kind)
  const isPipeSafe = isPipeChecked && !hasEarlyEnd(parts)
  const end = parts.findIndex((part, at) => at > last && PASSES_FAILURE_ON.test(part))
  // In "npm test && echo ok; echo done", the shell goes on even so.
  const stops = STOPS_AT_FAILURE.test(parts[0] ?? '') && parts[last + 1] !== '&&'
  return parts.slice(0, end < 0 ? undefined : end - 1).some((joint, at) => {
    if (at <= last || at % 2 === 0 || !parts[at + 1] || joint === '&&') return false
    if (joint === '||') return true
    return joint.startsWith('|') ? !isPipeSafe : !stops
  })
}

/** Lets a shell line fail when a check in front of a pipe fails. */
export function withPipeChecked(
  command: string,
  args: readonly string[],
): { command: string; args: string[] } {
  const at = args.findIndex((arg) => RUNS_LINE.test(arg)) + 1
  const line = args[at] ?? ''
  const parts = partsOf(line)
  const isPiped = parts.some((part, index) => isCheck(part) && /^\|&?$/.test(parts[index + 1] ?? ''))
  if (at === 0 || !SHELL.test(command) || !isPiped || hasEarlyEnd(parts)) return { command, args: [...args] }
  // Not every "sh" knows the option.
  const shell = command.replace(/(^|\/)sh$/, '$1bash')
  return { command: shell, args: args.with(at, `set -o pipefail; ${line}`) }
}
