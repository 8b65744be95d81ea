/*
 * Holds the answers that the gallery can show, as plain data: each name leads to the state to
 * render, and one entry adds selectors to click before it looks as intended. Together they cover
 * Markdown, visuals, service results, prompts and very short and long texts. Names that begin with
 * the same word form one group in `photographGallery`, and here they all begin with "answer", so a
 * new entry with that word joins the same pictures. Its `only` pattern is tested against these
 * names too, so a renamed entry can drop out of a selection.
 */
import type { Sample } from './sample.ts'

/**
 * The space at the end matters, because the text is joined to more text without a separator.
 * 'answer with advice' appends "Postgres fits well." to it and gets four sentences, and 'answer
 * very long' repeats it 16 times for 48 sentences in one paragraph. Without the space, the last
 * word of one copy would run into the first word of the next.
 */
const PARAGRAPH =
  'Tides rise twice a day because the Moon pulls on the near side of the Earth more than on the far side. The water bulges on both sides, and the Earth turns through the bulges. The Sun adds a smaller pull of its own. '

/**
 * 'answer prompt' uses this text twice, as the answer and inside `answerPromptDoc`, and the
 * constant keeps the two equal. The lines start at the left edge because a template literal keeps
 * every space, so indentation would become part of the prompt. The blank line in the middle is
 * part of it as well, which makes seven lines in all.
 */
const PROMPT = `You are reviewing a checkout flow written in TypeScript.
Find out why the tax is added twice when a coupon is used.

Start with src/cart/totals.ts and its tests.
Write a failing test first, then the smallest fix.
Do not change the public interface.
Finish with a summary of three sentences.`

/**
 * Some values have to agree within an entry. The card from Linear lists three issues and has
 * `more: 9`, which makes the 12 that the answer speaks of. The hub uses each label as its id, so
 * an edge must spell its ends exactly like the nodes. The secured column has to be one of the
 * `columns`, and of the three rows only the first belongs to the viewer "ada". The click of
 * 'answer armed' looks for a title with the same words as `answerDemoAsk`. Months count from zero
 * in `Date`, so 11 is December.
 */
export const ANSWERS: Record<string, Sample> = {
  'answer short': {
    state: { answerTitle: 'Capital of Australia', answer: 'The capital of Australia is **Canberra**.' },
  },
  'answer with blocks': {
    state: {
      answerTitle: 'Undo the last commit',
      answer: [
        'Use `git reset` when the commit is only on your machine, and `git revert` once it is **pushed**.',
        '## What each keeps',
        '| Command | Changes | History |\n|---|---|---|\n| `reset --soft` | Staged | Rewritten |\n| `reset --hard` | Lost | Rewritten |\n| `revert` | Undone | Kept |',
        '- Check with `git status` first\n- Never rewrite a shared branch',
        '```sh\ngit reset --soft HEAD~1\n```',
      ].join('\n\n'),
      answerChips: ['What about a merge commit?', 'Show my last commits'],
    },
  },
  'answer with advice': {
    state: {
      answerTitle: 'A database for orders',
      answer: `${PARAGRAPH}Postgres fits well.`,
      ctoNote: {
        kind: 'best-practice',
        badge: 'Best practice',
        insight: 'Lock in ownership boundaries and indexes before you write queries around a new schema.',
        question: 'Should each shop see only its own orders?',
        tryAsk: 'Review the schema',
        tryLabel: 'Review schema tradeoffs',
      },
    },
  },
  'answer with marks': {
    state: {
      answerTitle: 'Reset the router',
      answer: [
        '1. Hold *Reset* for ten seconds\n   - Use a paper clip\n2. Wait for the ~~red~~ green light',
        '> Write the old settings down first.',
        'The [manual](https://router.example/manual) has the default password.\nIt is on the back, too.',
      ].join('\n\n'),
    },
  },
  'answer memory saved': {
    state: {
      answerTitle: 'Saved in memory',
      answer: 'Saved in memory.',
      answerTimeline: [
        {
          id: 'key',
          kind: 'memory',
          title: 'the spare key is under the green flower pot',
          timestamp: new Date(2026, 11, 26).getTime(),
          source: 'Saved memory',
        },
      ],
    },
  },
  'answer with records': {
    state: {
      answerTitle: 'Trains to Porto',
      answer: 'Trains to Porto',
      answerSections: [
        {
          text: '',
          visual: {
            kind: 'records',
            title: '',
            items: [
              { title: '14:39', meta: 'direct, 2 h 50 min', pill: 'cheapest' },
              { title: '15:09', meta: 'change in Coimbra' },
            ],
            more: 3,
          },
        },
        { text: 'All of them leave from Oriente.' },
      ],
    },
  },
  'answer with extras': {
    state: {
      answerTitle: 'Take a screenshot',
      answer: 'You can capture the whole screen, a window or any area.',
      answerSections: [
        {
          text: '',
          visual: {
            kind: 'steps',
            title: 'Capture an area',
            items: [
              { label: 'Press Shift-Command-4' },
              { label: 'Drag over the area', sub: 'Hold Space to move it' },
            ],
          },
        },
      ],
      answerDefinitions: [
        { term: 'Thumbnail', definition: 'The preview that appears in the corner for a few seconds.' },
      ],
      answerLinks: [{ label: 'Mac User Guide', url: 'https://support.example.com/guide' }],
      answerCopied: true,
      answerCopyTargets: [{ kind: 'path', label: 'Copy path', text: '~/Desktop' }],
      answerDemoAsk: 'Show me how to take a screenshot',
      answerHasMore: true,
    },
  },
  'answer with a hub': {
    state: {
      answerTitle: 'How the shop is built',
      answer: 'Everything goes through the API.',
      answerSections: [
        {
          text: '',
          visual: {
            kind: 'hub',
            title: 'Services',
            nodes: ['API', 'Web shop', 'Database', 'Billing', 'Mail', 'Phone app'].map((label) => ({
              id: label,
              label,
            })),
            edges: ['Web shop', 'Database', 'Billing', 'Mail', 'Phone app'].map((to) => ({
              from: 'API',
              to,
              label: to === 'Billing' ? 'pays' : '',
            })),
          },
        },
      ],
    },
  },
  'answer with a row rule': {
    state: {
      answerTitle: 'Row-level security',
      answer: 'Each user sees only their own orders.',
      answerSections: [
        {
          text: '',
          visual: {
            kind: 'table',
            title: 'orders',
            columns: ['user_id', 'item', 'total'],
            rows: [
              ['ada', 'Standing desk', '$420.00'],
              ['robin', 'Desk lamp', '$64.00'],
              ['kim', 'Notebook', '$9.50'],
            ],
            secured: { column: 'user_id', viewer: 'ada', rule: 'Only rows with your id are returned.' },
          },
        },
        {
          text: 'To set it up, give your coding agent this:',
          visual: {
            kind: 'snippet',
            title: '',
            lines: [
              { text: 'Add a row policy to orders.', note: 'Name the table' },
              'Test it with two users.',
            ],
          },
        },
      ],
    },
  },
  'answer armed': {
    state: {
      answerTitle: 'Old drafts',
      answer: 'You have 42 drafts from last year.',
      answerDemoAsk: 'Delete my drafts',
    },
    clicks: ['[title="Delete my drafts"]'],
  },
  'answer connect': {
    state: {
      answerTitle: 'Linear',
      answer: 'Linear is not connected yet.',
      answerAction: { kind: 'connect', label: 'Connect', service: 'linear', parkId: 'park' },
    },
  },
  'answer from service': {
    state: {
      answerTitle: 'Open issues in Linear',
      answer:
        'You have 12 open issues in Linear, the most recent being LIN-42, Login fails. Want me to take you through them?',
      answerServiceCard: {
        service: 'Linear',
        kind: 'found',
        more: 9,
        items: [
          {
            title: 'Login fails',
            subtitle: 'LIN-42 · In progress',
            url: 'https://linear.app/a/issue/LIN-42',
          },
          { title: 'Order chairs for the new office', subtitle: 'LIN-41 · Todo' },
          {
            title: 'Write the release notes',
            subtitle: 'LIN-39 · Todo',
            url: 'https://linear.app/a/issue/LIN-39',
          },
        ],
      },
      answerServiceSource: {
        service: 'Linear',
        icon: 'linear',
        tools: [{ tool: 'linear_list_issues', kind: 'read', ok: true, ms: 420 }],
        links: [{ title: 'LIN-42', url: 'https://linear.app/a/issue/LIN-42' }],
      },
    },
  },
  'answer prompt': {
    state: {
      answer: PROMPT,
      answerPromptDoc: { answer: PROMPT, targetLabel: 'Claude', openUrl: 'https://claude.ai/new' },
    },
  },
  'answer very long': {
    state: { answerTitle: 'Why there are tides', answer: PARAGRAPH.repeat(16), speaking: true },
  },
}
