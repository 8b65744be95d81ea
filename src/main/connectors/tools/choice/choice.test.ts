/*
 * Checks how tools are picked for what a user says: the few offered for an ask, the reading of an
 * ask as a change, the scoring by shared words, and the set attached to a task within a token
 * budget. The cases run the real service catalogue against a small list of made-up tools. Those
 * tools carry little beyond their names, so a match has to come from the names, the catalogue or
 * the word lists. Cases that need a different tool copy the shared list instead of changing it.
 */
import { describe, expect, it } from 'vitest'
import { CONNECTOR_CATALOG } from '../../../../shared/connectors/catalog/catalog.ts'
import type { ConnectorTool } from '../../contract/tool.ts'
import { localSourceCatalog } from '../../local/catalog.ts'
import { askOf, wantsChange } from './ask-words.ts'
import { scoreToolsForGoal, termsOf } from './goal-terms.ts'
import { hotTools } from './hot-tools.ts'
import { type CandidateTool, selectTaskTools } from './select-task-tools.ts'

/** The tools of each service: those that read, and those that write. */
const SERVICES: Record<string, [reads: string, writes: string]> = {
  gmail: ['search_threads get_thread get_message list_labels', 'create_draft label_thread trash_thread'],
  googlecalendar: [
    'list_events search_events get_event suggest_time',
    'create_event update_event delete_event',
  ],
  googledrive: ['search_files read_file_content list_recent_files', 'create_file copy_file'],
  linear: [
    'list_issues get_issue list_projects list_teams list_users list_cycles',
    'save_issue save_comment',
  ],
  notion: ['search fetch get_comments get_users', 'create_pages update_page create_comment'],
  slack: ['search_public search_channels read_channel read_thread', 'send_message create_canvas'],
  github: [
    'search_issues list_pull_requests list_commits get_file_contents',
    'issue_write merge_pull_request',
  ],
  stripe: [
    'retrieve_balance list_customers list_invoices list_payment_intents',
    'create_invoice create_refund',
  ],
  hubspot: ['search_crm_objects get_crm_objects search_properties', 'manage_crm_objects'],
  monday: ['get_board_info get_board_items_page list_workspaces', 'create_item create_board'],
}

/**
 * The position in the pair decides `write`: 0 for reads, 1 for writes. So `get_thread` under
 * `gmail` becomes `gmail_get_thread`, described as "get thread." and marked as a read.
 */
const TOOLS = Object.entries(SERVICES).flatMap(([service, lists]) =>
  lists.flatMap((names, list) =>
    names.split(' ').map(
      (mcpName): ConnectorTool => ({
        name: `${service}_${mcpName}`,
        service,
        connectionId: service,
        mcpName,
        description: `${mcpName.replaceAll('_', ' ')}.`,
        inputSchema: {},
        write: list === 1,
        descriptionHash: 'x',
        descriptionChanged: false,
      }),
    ),
  ),
)
/**
 * With nothing in `recent`, no ask counts as a follow-up here. Without a limit, the default of
 * five in `hotTools` applies.
 */
const hot = (goal: string, limit?: number) =>
  hotTools(goal, TOOLS, { catalog: CONNECTOR_CATALOG, recent: [] }, limit)

// The asks mostly avoid the words of the tools. "did Bob reply about the contract?" holds the
// change word "reply", but its opening "did" makes it a question about the past, so writes stay
// out of the scoring.
it.each([
  ["what's in my inbox", 'gmail_search_threads'],
  ['did Bob reply about the contract?', 'gmail_search_threads'],
  ['email Tom that I am running late', 'gmail_create_draft'],
  ['am I free on monday afternoon', 'googlecalendar_list_events'],
  ['move my 3pm to 4', 'googlecalendar_update_event'],
  ['cancel the standup tomorrow', 'googlecalendar_delete_event'],
  ['find the budget spreadsheet', 'googledrive_search_files'],
  ['what bugs are assigned to me', 'linear_list_issues'],
  ['create a ticket for the login bug', 'linear_save_issue'],
  ['what does our onboarding page say', 'notion_search'],
  ['what did the team say in #launch', 'slack_search_public'],
  ['any open PRs?', 'github_list_pull_requests'],
  ['how much money did we make this week', 'stripe_retrieve_balance'],
  ['refund the last order from Ann', 'stripe_create_refund'],
  ['find the phone number of Jane Doe', 'hubspot_search_crm_objects'],
  ['what is on the launch board', 'monday_get_board_items_page'],
])('offers for "%s" %s', (ask, tool) => {
  // The tool has to be among the first five, at whatever place.
  expect(hot(ask)).toContain(tool)
})

it('offers the tools of a named service only, and something for any ask', () => {
  const goal =
    'The user asked Jarn, their voice assistant: "who wrote that"\nDo this through the connected Slack tools.'
  // The limit of 30 is far above Slack's six tools, so a tool of another service would have room
  // to show up and fail this.
  expect(hot(goal, 30).every((name) => name.startsWith('slack_'))).toBe(true)
  expect(askOf(goal)).toBe('who wrote that')
  // "hm" matches no tool, so the names come from the fallback to the catalogue's own hot tools.
  const fallback = hot('hm', 3)
  expect(fallback).toHaveLength(3)
  const [tool] = TOOLS
  // With an empty catalogue that fallback has nothing either, and the last resort is the tools
  // that read.
  expect(hotTools('hm', [tool!], { catalog: [], recent: [] })).toEqual([tool!.name])
})

it('offers the mails of every service for an ask that names the source Mail', () => {
  const catalog = [...CONNECTOR_CATALOG, ...localSourceCatalog('darwin')]
  const [tool] = TOOLS
  const tools = [...TOOLS, { ...tool!, name: 'mail_search', service: 'mail' }]
  const offered = hotTools('any new mail from Ann?', tools, { catalog, recent: [] })
  expect(offered).toEqual(expect.arrayContaining(['mail_search', 'gmail_search_threads']))
  // The pattern lets through `mail_` and `gmail_` alone, so services that have nothing to do with
  // mail must stay out.
  expect(offered.filter((name) => !/^g?mail_/.test(name))).toEqual([])
})

it('offers the writes of the service that was used last for a follow-up that names no service', () => {
  // "gone" belongs to no known tool and is skipped, which makes Linear the service that was used
  // last.
  const recent = ['gone', 'linear_list_teams']
  const after = (ask: string, mayFollowUp = true) =>
    hotTools(ask, TOOLS, { catalog: CONNECTOR_CATALOG, recent, mayFollowUp }, 30)
  // "give" is not a change word, so scoring leaves writes out. The Linear write can get in only as
  // a follow-up.
  for (const ask of ['ok give the first one to Tom instead', 'ok give the login one to Tom instead'])
    expect(after(ask)).toContain('linear_save_issue')
  // This ask is about mail, a subject of another service, so it does not go on with Linear.
  expect(after("what's in my inbox")).not.toContain('linear_save_issue')
  // Hours later, an ask about the weather goes on with nothing.
  expect(after('will it rain?', false)).not.toContain('linear_save_issue')
})

// The pairs differ in little: "tell" counts unless "me" or "us" follows, "message" only at the
// start, and "file" only before a word such as "a" or "the".
it.each([
  ['tell Ann that I am late', true],
  ['tell me about the launch', false],
  ['could you please message Bob', true],
  ['any message from Bob?', false],
  ['file a bug', true],
  ['find the file', false],
])('reads "%s" as a change: %s', (ask, changes) => {
  expect(wantsChange(ask)).toBe(changes)
})

it('scores by shared words, and puts reads first among equals', () => {
  // Stop words drop out, and one ending is cut per word: "meetings" loses its s, "meeting" its
  // ing, and "class" keeps its double s.
  expect(termsOf('Jarn, show the meetings, a meeting and my class')).toEqual(['meeting', 'meet', 'class'])
  const tool = (name: string, write = false) => ({ name: `t_${name}`, service: 't', write, description: '' })
  const tools = [tool('save_issue', true), tool('list_issues'), tool('list_teams')]
  // "issues" becomes "issue", and a hit in a tool's name gives 2 × 1 = 2 for both. The read wins
  // the tie although the write was listed first, and `list_teams` scores 0 and is left out.
  expect(scoreToolsForGoal('the issues', tools)).toEqual([
    { name: 't_list_issues', score: 2, write: false },
    { name: 't_save_issue', score: 2, write: true },
  ])
})

describe('the tools that a task gets at once', () => {
  const candidates = (tokens: number) => TOOLS.map((tool): CandidateTool => ({ ...tool, tokens }))
  const select = (goal: string, tokens = 100, options = {}) =>
    selectTaskTools(goal, candidates(tokens), CONNECTOR_CATALOG, options)

  it('are those of the named services, with an even share for each', () => {
    // Six tools of 1000 tokens fill the budget of 6000 exactly, which makes three for each of the
    // two services.
    const { attach, tokens, named } = select('Copy the pages from Notion to Slack', 1000, { budget: 6000 })
    expect(named).toEqual(['notion', 'slack'])
    expect(attach.map((name) => name.split('_')[0])).toEqual([
      ...Array(3).fill('notion'),
      ...Array(3).fill('slack'),
    ])
    expect(tokens).toBe(6000)
  })

  it('are the usual ones of services that the ask is about, or none', () => {
    // `retrieve_balance` shares no word with the ask, so it has to come in through the service.
    expect(select('which invoices are unpaid').attach).toEqual(
      expect.arrayContaining(['stripe_list_invoices', 'stripe_retrieve_balance']),
    )
    // Unlike `hotTools`, this choice has no fallback: a vague ask attaches nothing.
    expect(select('hm')).toEqual({ attach: [], tokens: 0, named: [] })
  })

  it('begin with a tool that the ask names, and leave out what is too large', () => {
    // The ask writes the tool's name with hyphens, and it must still be recognised and put first.
    const [first, ...others] = select('run github-list-commits').attach
    expect([first, others.every((name) => name.startsWith('github_'))]).toEqual(['github_list_commits', true])
    // Only this one tool exceeds the budget of 500. The others cost 10 each, so `maxTools` is what
    // stops the list at two.
    const tools = candidates(10).map((tool) =>
      tool.name === 'notion_search' ? { ...tool, tokens: 9999 } : tool,
    )
    const { attach } = selectTaskTools('search Notion', tools, CONNECTOR_CATALOG, {
      budget: 500,
      maxTools: 2,
    })
    expect(attach).toHaveLength(2)
    expect(attach).not.toContain('notion_search')
  })
})
