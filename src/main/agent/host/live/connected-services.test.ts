import { expect, it, vi } from 'vitest'
import type { ConnectorTool } from '../../../connectors/contract/tool.ts'
import { createConnectedServices } from './connected-services.ts'

const tool = (name: string, write = false): ConnectorTool => ({
  ...{ name, service: name.split('_')[0]!, connectionId: 'c', mcpName: name, description: '', write },
  inputSchema: { type: 'object', properties: { id: { type: 'string' } }, required: ['id'] },
  ...{ descriptionHash: '', descriptionChanged: false },
})
const TOOLS = [tool('outlook_list_mail'), tool('outlook_calendar_view'), tool('linear_save_issue', true)]

function setUp() {
  const deps = {
    connections: vi.fn(async () => [
      { service: 'linear', name: 'Linear', canWrite: false },
      { service: 'outlook', name: 'Outlook', canWrite: true },
      { service: 'notion', name: 'Notion', canWrite: true, needsSignIn: true },
    ]),
    tools: vi.fn(async () => TOOLS),
    hotTools: (_said: string, tools: readonly ConnectorTool[]) => tools.map(({ name }) => name),
    callConnected: vi.fn(async () => ({ text: 'MailboxNotEnabledForRESTAPI' })),
  }
  return { deps, services: createConnectedServices(deps) }
}

it('lists the usable services with the tools that fit the ask', async () => {
  const { deps, services } = setUp()
  expect(await services.rows('my mail')).toEqual([
    {
      ...{ id: 'linear', name: 'Linear', write: true, hot: ['linear_save_issue'] },
      inputs: { linear_save_issue: '{id*: string}' },
    },
    expect.objectContaining({
      id: 'outlook',
      write: false,
      hot: ['outlook_list_mail', 'outlook_calendar_view'],
    }),
  ])
  deps.tools.mockReturnValue(new Promise(() => {}))
  expect(await services.rows('my mail')).toMatchObject([
    { id: 'linear', write: false, hot: [] },
    { id: 'outlook', write: true, hot: [] },
  ])
})

it('hides the calendar tools of an account that has no calendar', async () => {
  const { services } = setUp()
  await services.rows('my day')
  const signal = new AbortController().signal
  await services.call({ askId: '1', name: 'outlook_calendar_view', input: {}, signal })
  expect((await services.rows('my day'))[1]?.hot).toEqual(['outlook_list_mail'])
})
