import { closeSync, openSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { type AddressInfo, createServer } from 'node:net'
import { dirname } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { connectAgent, isAgentReady, type PhoneAgent } from './agent-calls.ts'

const XCODEBUILD = '/usr/bin/xcodebuild'
const LOOK_EVERY_MS = 500
/** The first build of a task takes some minutes. */
const START_TIMEOUT_MS = 10 * 60_000
const LOG_LINES = 5

interface RunAgentOptions {
  os: Pick<OperatingSystem, 'spawn'>
  /** The Xcode project of the agent. */
  project: string
  /** Where Xcode builds it. */
  buildFolder: string
  logFile: string
  deviceId: string
  iosVersion: string
  signal: AbortSignal
}

export type RunningAgent = PhoneAgent & { end(): void }

/** Returns ports of this computer that are free now. */
async function freePorts(count: number): Promise<number[]> {
  const servers = await Promise.all(
    Array.from(
      { length: count },
      () =>
        new Promise<ReturnType<typeof createServer>>((resolve, reject) => {
          const server = createServer().once('error', reject)
          server.listen(0, '127.0.0.1', () => resolve(server))
        }),
    ),
  )
  const ports = servers.map((server) => (server.address() as AddressInfo).port)
  await Promise.all(servers.map((server) => new Promise((closed) => server.close(closed))))
  return ports
}

/** The compiler's errors, or else the end of what Xcode has printed. */
async function reasonIn(logFile: string): Promise<string> {
  const lines = (await readFile(logFile, 'utf8').catch(() => '')).split('\n').filter((line) => line.trim())
  const errors = lines.filter((line) => /\berror:/i.test(line))
  return (errors.length > 0 ? errors : lines).slice(-LOG_LINES).join('\n')
}

/** Builds the agent with Xcode and runs it on the booted device. It ends with the device, too. */
export async function runAgent(options: RunAgentOptions): Promise<RunningAgent> {
  const { os, project, buildFolder, logFile, deviceId, iosVersion, signal } = options
  const [port, videoPort] = await freePorts(2)
  const target = /^\d+\.\d+/.exec(iosVersion)?.[0]
  const log = openSync(logFile, 'w', 0o600)
  const child = os.spawn(
    XCODEBUILD,
    [
      ...['build-for-testing', 'test-without-building'],
      ...['-project', project, '-scheme', 'WebDriverAgentRunner'],
      ...['-derivedDataPath', buildFolder, '-destination', `id=${deviceId}`],
      ...(target ? [`IPHONEOS_DEPLOYMENT_TARGET=${target}`] : []),
      ...['GCC_TREAT_WARNINGS_AS_ERRORS=0', 'COMPILER_INDEX_STORE_ENABLE=NO'],
    ],
    {
      cwd: dirname(project),
      stdio: ['ignore', log, log],
      env: {
        ...process.env,
        USE_PORT: String(port),
        // Without it, the whole local network could use the device.
        USE_IP: '127.0.0.1',
        MJPEG_SERVER_PORT: String(videoPort),
        WDA_PRODUCT_BUNDLE_IDENTIFIER: 'com.facebook.WebDriverAgentRunner',
      },
    },
  )
  closeSync(log)
  let hasEnded = false
  const onEnd = () => {
    hasEnded = true
  }
  child.once('exit', onEnd).once('error', onEnd)

  try {
    for (
      const until = Date.now() + START_TIMEOUT_MS;
      !(await isAgentReady(port!));
      await pause(LOOK_EVERY_MS)
    ) {
      signal.throwIfAborted()
      if (hasEnded) throw new Error(`Xcode could not build or start the agent.\n${await reasonIn(logFile)}`)
      if (Date.now() > until) throw new Error('The agent on the simulated iPhone did not start in time.')
    }
    return { ...(await connectAgent(port!)), end: () => void child.kill() }
  } catch (error) {
    child.kill()
    throw error
  }
}
