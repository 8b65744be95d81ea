import type { PermissionId } from '../../../src/platform/chromium/protocol.ts'
import { askMac } from './connect.ts'

const permissionIds: Record<string, PermissionId> = {
  mic: 'microphone',
  screen: 'screen',
  ax: 'accessibility',
  input: 'input',
}

class UsageError extends Error {}

const commands: Record<string, (args: string[]) => Promise<object>> = {
  async permcheck() {
    const words = await askMac((mac) => mac.call('permissionStates'))
    return Object.fromEntries(
      Object.entries(permissionIds).map(([id, permission]) => [id, words[permission]]),
    )
  },
  async permrequest([id = '']) {
    const permission = Object.hasOwn(permissionIds, id) ? permissionIds[id] : undefined
    if (!permission) throw new UsageError(`permrequest takes one of ${Object.keys(permissionIds).join(', ')}`)
    const status = await askMac((mac) => mac.call('requestPermission', { permission }))
    return { granted: status === 'granted', status }
  },
}

const [name = '', ...args] = process.argv.slice(2)
try {
  const command = Object.hasOwn(commands, name) ? commands[name] : undefined
  if (!command) throw new UsageError(name ? `there is no command ${name}` : 'no command was given')
  console.log(JSON.stringify({ ok: true, ...(await command(args)) }))
} catch (error) {
  console.log(JSON.stringify({ ok: false, error: (error as Error).message }))
  process.exitCode = error instanceof UsageError ? 2 : 1
}
