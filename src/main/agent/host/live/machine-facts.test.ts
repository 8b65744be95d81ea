import { expect, it } from 'vitest'
import { withMachineFacts } from './machine-facts.ts'

it.each([
  ['how do I ssh into my mac mini', true],
  ['what is the address of my other laptop', true],
  ['open the network settings', false],
])('tells the planner of the user\'s machines for "%s": %s', async (ask, isTold) => {
  const remembered = { id: 'm1', text: 'Likes tea' }
  const search = withMachineFacts(
    async () => [remembered],
    async () => ({
      ssh: { hosts: [{ alias: 'nas', hostName: '10.0.0.4', user: 'ada' }] },
      tailscale: {
        peers: [{ hostName: 'Mini', dnsName: 'mini.ts.net', ips: ['100.1.2.3'], online: true, os: 'macOS' }],
      },
    }),
  )
  const facts = {
    id: 'machines',
    text: "The user's other machines: nas (10.0.0.4): ssh ada@nas; Mini on Tailscale: mini.ts.net, 100.1.2.3, macOS, online",
  }
  expect(await search(ask, 5)).toEqual(isTold ? [facts, remembered] : [remembered])
})
