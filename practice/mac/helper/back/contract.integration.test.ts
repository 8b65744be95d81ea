import { testBack } from '../../../../src/helper/contract/back-contract.testing.ts'
import { macForTests } from '../../mac.testing.ts'
import { startDaemon } from '../stream.testing.ts'

const mac = macForTests()

testBack(async () => {
  await mac.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  await mac.person.call('openApp', { name: 'Notes' })
  const daemon = await startDaemon(mac)
  return {
    app: 'Notes',
    field: 'textarea',
    selectAll: 'cmd+a',
    async run([word = '', ...args], input) {
      const { result, error } = await daemon.ask(1, [word, ...args], input ? JSON.parse(input) : undefined)
      return result ?? { ok: false, error: error.message, ...error.data }
    },
    typed: () =>
      mac.person.call('run', {
        script: `document.querySelector('[data-app=Notes] textarea').value`,
      }) as Promise<string>,
  }
})
