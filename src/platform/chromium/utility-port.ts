// Loaded before a script: gives a process of plain Node.js the port of a utility process of Electron.
import { EventEmitter } from 'node:events'

const port = new EventEmitter()
const send = process.send!.bind(process)
process.on('message', (message: { data?: unknown; isForHost?: true }) => {
  if (message.isForHost) port.emit('message', { data: message.data })
})
// Electron ends its utility processes with the application.
process.on('disconnect', () => process.exit())
Object.assign(process, {
  parentPort: Object.assign(port, { postMessage: (message: object) => send(message) }),
  send: undefined,
})
