import { spawn } from 'node:child_process'
import { serverScript, type ToolServer } from '../tool-runner.ts'

/**
 * Starts tools from a small process. On Linux, a new process begins as a copy of the one that starts it. While a large one is
 * copied, all its threads stand still, also the main thread.
 */
export function startToolProcess(): ToolServer {
  const script = serverScript(
    "(listener) => process.on('message', listener)",
    '(reply) => process.send(reply)',
  )
  const child = spawn(process.execPath, ['-e', script], {
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    serialization: 'advanced',
  })
  return {
    send({ id, call: [tool, args, options] }) {
      const environment = { ...(!options?.cleanEnvironment && process.env), ...options?.environment }
      child.send({ id, call: [tool, args, { ...options, cleanEnvironment: true, environment }] })
    },
    onReply: (listener) => void child.on('message', listener),
    onError(listener) {
      child.on('error', listener)
      child.on('exit', (code) => listener(new Error(`The process that starts tools ended with ${code}.`)))
    },
    ref() {
      child.ref()
      child.channel?.ref()
    },
    unref() {
      child.unref()
      child.channel?.unref()
    },
  }
}
