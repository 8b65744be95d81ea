import { asObject, textOr } from '../../../../shared/util/json.ts'
import { readProjectJson } from '../tasks/package-manager.ts'

/** The lines that npm, pnpm and yarn print about vulnerabilities and funding. */
const NOTICES = [
  String.raw`(?:found )?\d+ (?:\w+ )?(?:severity )?vulnerabilit(?:y|ies)\b.*`,
  'no known vulnerabilities found',
  String.raw`severity: \d.*`,
  'to address (?:all )?issues.*',
  'npm audit fix(?: --force)?',
  String.raw`run \W?(?:npm|pnpm|yarn) (?:audit|fund)\b.*`,
  'some issues need review, and may require choosing',
  String.raw`a different dependency\.`,
  String.raw`\d+ packages? (?:is|are) looking for funding`,
]
const AUDIT_LINE = new RegExp(String.raw`^\s*(?:${NOTICES.join('|')})\s*$`, 'i')
const COUNT = /(\d+)\s+(?:\w+\s+)?(?:severity\s+)?vulnerabilit/i

/** The scripts that an install runs, in their order. */
const INSTALL_SCRIPTS = ['preinstall', 'install', 'postinstall', 'preprepare', 'prepare', 'postprepare']
const SCRIPT_MAX = 160

/** The output of an install without what it says about vulnerabilities and funding, which distracts a worker. */
export function stripInstallNoise(output: string): string {
  const lines = output.split('\n')
  const dropped = lines.filter((line) => AUDIT_LINE.test(line))
  if (dropped.length === 0) return output
  const count = dropped.map((line) => COUNT.exec(line)?.[1]).find(Boolean)
  const kept = lines
    .filter((line) => !AUDIT_LINE.test(line))
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trimEnd()
  const reported = count ? ` (${count} reported vulnerabilities in dependencies)` : ''
  return `${kept}\n[Jarn left out the package manager's audit and funding notices${reported}. They are not part of this task; do not repeat them in the answer unless the user asked about security.]`
}

/** The project's own scripts that an install runs, each as "name: command". */
export function lifecycleScripts(root: string): string[] {
  const scripts = asObject(readProjectJson(root, 'package.json').scripts) ?? {}
  return INSTALL_SCRIPTS.flatMap((name) => {
    const script = textOr(scripts[name], '').trim()
    return script ? [`${name}: ${script.slice(0, SCRIPT_MAX)}`] : []
  })
}
