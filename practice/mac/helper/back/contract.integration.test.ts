/*
 * Runs the shared back contract against the practice Mac, with Notes open and accessibility
 * granted beforehand. The commands under test go through the daemon, while the hooks set up the
 * screen and read its state through the person's calls. An outcome is thus checked by another way
 * than the one that caused it.
 */
import { testBack } from '../../../../src/helper/contract/back-contract.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { macForTests } from '../../mac.testing.ts'
import { startDaemon } from '../stream.testing.ts'

const mac = macForTests()
const [BROWSER, CHAT] = [4194306, 4194308]

testBack(async () => {
  await mac.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  await mac.person.call('openApp', { name: 'Notes' })
  const daemon = await startDaemon(mac)
  return {
    app: 'Notes',
    field: 'textarea',
    selectAll: 'cmd+a',
    async run([word = '', ...args], input) {
      // A refusal comes back as an error with data, which is spread into a plain answer with ok
      // set to false.
      const { result, error } = await daemon.ask(1, [word, ...args], input ? JSON.parse(input) : undefined)
      return result ?? { ok: false, error: error.message, ...error.data }
    },
    typed: () =>
      mac.person.call('run', {
        script: `document.querySelector('[data-app=Notes] textarea').value`,
      }) as Promise<string>,
    async showLink() {
      await mac.person.call('openAddress', { address: 'http://journal.localhost/' })
      const address = () =>
        mac.person.call('run', { script: 'practiceScreen.browserState().windows[0].tabs.at(-1).url' })
      // The press counts once the last tab's address differs from this one.
      const before = await soon.passes(address)
      return { pid: BROWSER, caption: 'The clock', isPressed: async () => (await address()) !== before }
    },
    async openDialog() {
      const alert = { app: 'Chat', message: 'Mara calls', buttons: ['Answer', 'Later'] }
      // Not awaited, so that the pid and the button are returned at once. The empty catch keeps a
      // failed call from becoming an unhandled rejection.
      mac.person.call('showAlert', alert).catch(() => {})
      return { pid: CHAT, button: 'Answer' }
    },
  }
})
