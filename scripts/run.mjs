// Every npm script starts here. This file runs on any installed Node, installs what is missing, and hands
// over to the project's own Node, which runs TypeScript directly.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import module from 'node:module'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'

const root = dirname(dirname(fileURLToPath(import.meta.url)))
const modules = join(root, 'node_modules')
const ownNode = join(modules, 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node')
const runsOwnNode = process.execPath.toLowerCase() === ownNode.toLowerCase()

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
const script = join(root, 'scripts', `${name}.ts`)
// Read before the installation, during which npm may end.
const parent = process.ppid
const wasInstalled = installed()
if (!wasInstalled) install()

// npm forwards a signal only to its shell, which exits and leaves this process behind.
const watchParent = (end) => setInterval(() => process.ppid !== parent && end(), 500).unref()

const environment = {
  // Without the cache, every start strips the types of several hundred files again.
  NODE_COMPILE_CACHE: join(modules, '.cache', 'node'),
  ...process.env,
  PATH: `${join(modules, '.bin')}${delimiter}${process.env.PATH}`,
}

// A further process would delay the start. The other scripts wait for their tools synchronously, which would keep
// this one from noticing that npm has ended. npm finds the project's own Node, except before the first installation.
if (name === 'start' && wasInstalled && runsOwnNode) {
  Object.assign(process.env, environment)
  module.enableCompileCache(environment.NODE_COMPILE_CACHE)
  process.chdir(root)
  process.argv = [process.execPath, script, ...args]
  watchParent(() => process.kill(process.pid))
  await import(pathToFileURL(script).href)
} else {
  const child = spawn(ownNode, [script, ...args], { cwd: root, stdio: 'inherit', env: environment })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
  watchParent(() => child.kill())
  child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)))
}
