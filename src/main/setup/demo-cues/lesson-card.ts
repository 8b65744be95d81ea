/*
 * Holds the fixed lesson that the `rls` cue sends to the character window, as plain data with no
 * logic. The sample orders form its table, and `secured` names the column and the viewer by which
 * rows are hidden.
 */
import type { DemoLesson } from '../../../shared/ipc/setup.ts'

/**
 * The cells follow the order of `columns` below: id, user_id, item, total. The viewer `u_8f3a`
 * owns 1041 and 1044, so two of the six rows match the rule; changing the ids changes that result.
 */
const ORDERS = [
  ['1041', 'u_8f3a', 'Standing desk', '$420.00'],
  ['1042', 'u_2c17', 'Mechanical keyboard', '$189.00'],
  ['1043', 'u_9d40', 'USB-C dock', '$95.00'],
  ['1044', 'u_8f3a', 'Monitor arm', '$129.00'],
  ['1045', 'u_2c17', 'Desk lamp', '$64.00'],
  ['1046', 'u_51b6', 'Cable tray', '$28.00'],
]

/** The lesson that the welcome video shows. The table hides the rows of others in front of the reader. */
export const RLS_TEACH: DemoLesson = {
  title: 'Row Level Security (RLS)',
  answer: 'A rule inside your database about who is allowed to see which rows.',
  sections: [
    {
      text: 'Everyone runs the same query. The database returns only the rows that belong to whoever is asking.',
      visual: {
        title: 'public.orders',
        kind: 'table',
        columns: ['id', 'user_id', 'item', 'total'],
        rows: ORDERS,
        secured: { column: 'user_id', viewer: 'u_8f3a', rule: 'Only rows with that user_id come back.' },
      },
    },
  ],
  definitions: [
    { term: 'Row', definition: 'One record in your database, like a single user or a single note.' },
    { term: 'Rule', definition: 'A sentence the database checks before it hands any row back.' },
  ],
  say: 'Row level security lets your database decide who sees which rows.',
  demoAsk: '',
  hasMore: false,
}
