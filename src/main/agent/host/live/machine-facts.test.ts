/*
 * Checks which asks add the row about the user's machines, and the exact sentence that the row
 * holds. Both readers are stubs, so the result depends only on the wording of the ask and on the
 * formatting.
 */
import { expect, it } from 'vitest'
import { withMachineFacts } from './machine-facts.ts'

// The first ask matches on "ssh" alone, the second needs "my other laptop" together with
// "address", and the third has "network" but names no machine.
it.each([
  ['how do I ssh into my mac mini', true],
  ['what is the address of my other laptop', true],
  ['open the network settings', false],
])('tells the planner of the user\'s machines for "%s": %s', async (ask, isTold) => {
  const remembered = { id: 'm1', text: 'Likes tea' }
  const mini = { hostName: 'Mini', dnsName: 'mini.ts.net', ips: ['100.1.2.3'], online: true, os: 'macOS' }
  const search = withMachineFacts(
    async () => ({ always: [], rows: [remembered] }),
    async () => ({
      machine: { hostName: 'ada-mac', ips: ['192.168.1.5'] },
      ssh: {
        hosts: [{ alias: 'nas', hostName: '10.0.0.4', user: 'ada', port: 2222 }],
        defaultIdentity: false,
      },
      tailscale: { running: false, peers: [mini] },
      missing: ['Tailscale is not connected'],
    }),
  )
  const text =
    "This computer: ada-mac, 192.168.1.5. The user's other machines: nas (10.0.0.4): ssh ada@nas, port 2222; Mini on Tailscale: mini.ts.net, 100.1.2.3, macOS, online. Not read: Tailscale is not connected."
  // The machines row must come before the remembered one, which stays unchanged in all three
  // cases.
  expect((await search(ask, 5))?.rows).toEqual(isTold ? [{ id: 'machines', text }, remembered] : [remembered])
})
