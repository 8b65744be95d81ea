/*
 * Draws a still picture of a table editor, with a list of tables beside the open one. The open
 * table is built column by column: each entry of COLUMNS becomes a block that takes its own cell
 * from every row by position. These blocks carry the anchors with which the table demo finds a
 * column.
 */
import { Database, Hash, KeyRound, Link2, Search, Table2, Type, Zap } from 'lucide-react'
import { DemoWindow } from '../shared/demo-window.tsx'
import { WindowControls } from '../shared/window-controls.tsx'
import styles from './table-mock.module.css'

/**
 * The first table is drawn as selected. The header's table name is fixed text, so the two have to
 * agree.
 */
const TABLES = ['habits', 'check_ins', 'reminders', 'profiles']

/**
 * The order must match the cells in ROWS: user_id has index 1, so it shows the second cell of each
 * row. The name also forms the anchor, as in table-user_id.
 */
const COLUMNS = [
  { name: 'id', type: 'int8', Icon: KeyRound },
  { name: 'user_id', type: 'uuid', Icon: Link2 },
  { name: 'name', type: 'text', Icon: Type },
  { name: 'streak', type: 'int4', Icon: Hash },
]

/**
 * The first cell is the row's React key and must be unique, while user ids may repeat, as the
 * first one does in three rows. The count in the header is fixed text and has to follow this list.
 */
const ROWS = [
  ['1', '7f3a…c91e', 'Drink water', '12'],
  ['2', '7f3a…c91e', 'Read 10 pages', '4'],
  ['3', '2b80…4d17', 'Morning run', '9'],
  ['4', 'e5c1…08fa', 'Lights out by 11', '2'],
  ['5', '2b80…4d17', 'Lift weights', '6'],
  ['6', 'e5c1…08fa', 'Stretch', '21'],
  ['7', '7f3a…c91e', 'Call home', '3'],
  ['8', '91d4…a2b6', 'No sugar', '0'],
]

/** The drawn window of a database's table editor. */
export const TableMock = ({ active }: { active?: boolean }) => (
  <DemoWindow width={1000} height={600} active={active} className={styles.editor}>
    <aside>
      <WindowControls side="start" />
      <h2>
        <Zap size={18} />
        Streaks
      </h2>
      <p>
        <Search size={14} />
        Search tables
      </p>
      <ul>
        {TABLES.map((table, i) => (
          <li key={table} data-selected={i === 0 || undefined}>
            <Table2 size={15} />
            {table}
          </li>
        ))}
      </ul>
    </aside>
    <main>
      <header>
        <Database size={16} />
        public.<strong>habits</strong>
        <span>8 rows</span>
        <WindowControls side="end" />
      </header>
      <div className={styles.columns}>
        {COLUMNS.map(({ name, type, Icon }, column) => (
          <div key={name} data-anchor={`table-${name}`}>
            <b>
              <Icon size={13} />
              {name}
              <small>{type}</small>
            </b>
            {ROWS.map((row) => (
              <span key={row[0]}>{row[column]}</span>
            ))}
          </div>
        ))}
      </div>
    </main>
  </DemoWindow>
)
