// Every npm script starts here. This file runs on any installed Node, installs what is missing, and hands
// over to the project's own Node, which runs TypeScript directly.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = dirname(dirname(fileURLToPath(import.meta.url)))
const modules = join(root, 'node_modules')
const ownNode = join(modules, 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node')

// npm writes its hidden lock file last, so a package missing from it means an outdated or interrupted
// install. Packages that it lists may have been deleted since.
function installed() {
  try {
    const wanted = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages
    const found = JSON.parse(readFileSync(join(modules, '.package-lock.json'), 'utf8')).packages
    return (
      Object.entries(wanted).every(
        ([path, entry]) => !path || entry.optional || found[path]?.version === entry.version,
      ) &&
      Object.keys(found).every((path) => existsSync(join(root, path, 'package.json'))) &&
      existsSync(join(modules, '.bin')) &&
      existsSync(ownNode)
    )
  } catch {
    return false
  }
}

function install() {
  console.log('Installing the packages that are missing …')
  const npm = process.env.npm_execpath
  const [command, args] = npm ? [process.execPath, [npm]] : ['npm', []]
  // "npm ci" first deletes every package, and Windows can't delete a running program such as the project's
  // own Node.
  const runsOwnNode = process.execPath.toLowerCase() === ownNode.toLowerCase()
  const how = process.platform === 'win32' && runsOwnNode ? ['install', '--no-save'] : ['ci']
  const { status } = spawnSync(
    command,
    [...args, ...how, '--prefer-offline', '--no-audit', '--no-fund', '--loglevel=error'],
    {
      cwd: root,
      stdio: ['ignore', 'inherit', 'inherit'],
      shell: !npm && process.platform === 'win32',
    },
  )
  if (status === 0 && installed()) return
  console.error(
    `The packages could not be installed: check the connection to the npm registry, and that you may write in ${root}, then run this again.`,
  )
  process.exit(1)
}

const [name, ...args] = process.argv.slice(2)
if (!installed()) install()
const child = spawn(ownNode, [join(root, 'scripts', `${name}.ts`), ...args], {
  cwd: root,
  stdio: 'inherit',
  env: {
    // Without the cache, every start strips the types of several hundred files again.
    NODE_COMPILE_CACHE: join(modules, '.cache', 'node'),
    ...process.env,
    PATH: `${join(modules, '.bin')}${delimiter}${process.env.PATH}`,
  },
})
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
// npm forwards a signal only to its shell, which exits and leaves this process behind.
const parent = process.ppid
setInterval(() => process.ppid !== parent && child.kill(), 500).unref()
child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)))
