import { type Call, type Rule, rulesFor } from '../context.ts'
import { removal, writeTargets } from '../places/targets.ts'
import { has, hasLetter, hasLong, isOption, operands, optionValues, positional } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'

const startsOthers = ({ name }: Call) =>
  ask(`uses ${name} in a way that can write files or start other programs`)
const unless =
  (isRisky: (args: string[]) => boolean): Rule =>
  (call) =>
    isRisky(call.args) ? startsOthers(call) : allow()

const ADDRESS = String.raw`(?:\d+|\$|/[^/\\\[\n]*/)`
const PART = String.raw`(?:(?!\1)[^\\\n]|\\[^\n])*`
/** Printing, deleting and substituting. Other sed commands and flags can read, write or execute. */
const SED_COMMAND = new RegExp(
  String.raw`\s*(?:${ADDRESS}(?:,${ADDRESS})?!?)?(?:[pdq=]|s([/|#,:@])${PART}\1${PART}\1[gpiI\d]*) *(?:[;\n]|$)`,
  'gy',
)

function isPlainSed(script: string): boolean {
  // Inside brackets the delimiter does not end the pattern, so sed would split the command elsewhere.
  const hidesDelimiter = /\[[^\]]*[/|#,:@]/.test(script.replace(/\[:\w+:\]/g, ''))
  return script.length < 2000 && !hidesDelimiter && script.replace(SED_COMMAND, '') === ''
}

const sed: Rule = (call) => {
  const args = call.args.filter((arg, index) => arg !== '' || call.args[index - 1] !== '-i')
  const given = args.filter((_, index) => args[index - 1] === '-e')
  const rest = operands(args, '-e')
  const scripts = given.length > 0 ? given : rest.splice(0, 1)
  const options = args.filter(isOption)
  if (
    !options.every((option) => /^(?:-[nErsuz]+|-e|-[nEr]*i(?:\.\w+)?)$/.test(option)) ||
    !scripts.every(isPlainSed)
  )
    return startsOthers(call)
  // The sed of macOS takes the word after "-i" as a suffix, and so the first file as its script.
  const hasBareInPlace = call.args.some((arg, index) => /^-\w*i$/.test(arg) && call.args[index + 1] !== '')
  if (hasBareInPlace && rest.length > 1 && /\s|[;{]/.test(rest[0]!)) return startsOthers(call)
  return hasLetter(options, 'i') ? writeTargets(rest, call) : allow()
}

const awk: Rule = (call) => {
  const [program = ''] = operands(call.args, '-F', '-v')
  const isPlain = call.args.filter(isOption).every((option) => /^-[Fv]/.test(option))
  return isPlain && !/system|getline|ENVIRON|ARGV|@|\\\n|(?<!\|)\|(?!\|)|print[^>]*>/.test(program)
    ? allow()
    : startsOthers(call)
}

const find: Rule = (call) => {
  const { args, rawArgs } = call
  const verdicts: Verdict[] = []
  for (const [at, arg] of args.entries()) {
    if (arg === '-delete') verdicts.push(removal([], { recursive: true }, call))
    else if (/^-(?:fprint|fls)/.test(arg)) verdicts.push(writeTargets(args.slice(at + 1, at + 2), call))
    else if (/^-(?:exec|ok)/.test(arg)) {
      const end = args.findIndex(
        (each, index) => index > at && (each === ';' || (each === '+' && args[index - 1] === '{}')),
      )
      const state = { ...call.state, cwdUnknown: call.state.cwdUnknown || arg.endsWith('dir') }
      verdicts.push(call.again(rawArgs.slice(at + 1, end < 0 ? undefined : end), { fedArgs: true, state }))
    }
  }
  return worst(...verdicts)
}

/** Programs that only read, unless an option makes them write or start another program. */
export const TEXT_RULES = rulesFor({
  'sed gsed': sed,
  'awk gawk mawk nawk': awk,
  find,
  fd: unless((args) => hasLetter(args, 'xX') || has(args, '--exec', '--exec-batch')),
  rg: unless((args) => has(args, '--pre', '--hostname-bin')),
  sort: (call) =>
    hasLong(call.args, '--compress-program', '--output', '--files0-from')
      ? startsOthers(call)
      : writeTargets(optionValues(call.args, '-o'), call),
  'uniq xxd': (call) => writeTargets(operands(call.args, '-f', '-s', '-w', '-l').slice(1), call),
  'tree base64': (call) =>
    hasLong(call.args, '--output') || hasLetter(call.args, 'R')
      ? startsOthers(call)
      : writeTargets(optionValues(call.args, '-o'), call),
  file: unless((args) => hasLetter(args, 'C') || hasLong(args, '--compile')),
  jq: unless((args) => args.some((arg) => /\$ENV|(?<![.\w])env\b|\b(?:import|include)\s*["#]/.test(arg))),
  date: (call) =>
    hasLetter(call.args, 's') ||
    hasLong(call.args, '--set') ||
    operands(call.args, '-d', '-r').some((arg) => !arg.startsWith('+'))
      ? ask('sets the clock')
      : allow(),
  hostname: ({ args }) =>
    positional(args).length > 0 || hasLetter(args, 'F') ? ask('renames your Mac') : allow(),
})
