// Every npm script starts here. This file runs on whatever Node is there, installs what is missing,
// and hands over to the project's own Node, which runs TypeScript as it stands.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = dirname(dirname(fileURLToPath(import.meta.url)))
const modules = join(root, 'node_modules')

// npm writes this file last, so a lock file that is not inside it means an install that is old or was cut off.
function installed() {
  try {
    const wanted = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages
    const found = JSON.parse(readFileSync(join(modules, '.package-lock.json'), 'utf8')).packages
    const complete = Object.entries(wanted).every(
      ([path, entry]) => !path || entry.optional || found[path]?.version === entry.version,
    )
    return complete && ownNode() !== undefined
  } catch {
    return false
  }
}

function ownNode() {
  const windows = process.platform === 'win32'
  const paths = [join(modules, 'node', 'bin', windows ? 'node.exe' : 'node')]
  return paths.find((path) => existsSync(path))
}

function install() {
  console.log('Installing the packages that are missing …')
  const npm = process.env.npm_execpath
  const [command, args] = npm ? [process.execPath, [npm]] : ['npm', []]
  const run = () =>
    spawnSync(command, [...args, 'ci', '--no-audit', '--no-fund', '--loglevel=error'], {
      cwd: root,
      stdio: ['ignore', 'inherit', 'inherit'],
      shell: !npm && process.platform === 'win32',
    }).status === 0
  if (run() && installed()) return
  rmSync(modules, { recursive: true, force: true })
  if (run() && installed()) return
  console.error(
    'The packages could not be installed: check the connection to the npm registry, then run this again.',
  )
  process.exit(1)
}

const [name, ...args] = process.argv.slice(2)
if (!installed()) install()
const child = spawn(ownNode(), [join(root, 'scripts', `${name}.ts`), ...args], {
  cwd: root,
  stdio: 'inherit',
  env: { ...process.env, PATH: `${join(modules, '.bin')}${delimiter}${process.env.PATH}` },
})
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)))
