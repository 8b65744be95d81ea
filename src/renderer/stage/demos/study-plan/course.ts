/**
 * Fixed data for the drawn course site: its navigation, what is due, a month grid and the grade
 * weights. The grid takes its due marks from DUE_ITEMS by day number, so a due date is written in
 * one place.
 */
export const COURSE_NAV_ITEMS = [
  'Home',
  'Announcements',
  'Assignments',
  'Discussions',
  'Grades',
  'People',
  'Pages',
  'Files',
  'Syllabus',
  'Modules',
  'Quizzes',
  'Zoom',
] as const

type DueKey = 'readings' | 'midterm' | 'lab' | 'quiz4'

export const DUE_ITEMS: readonly { key: DueKey; day: number; title: string; kind: 'assignment' | 'quiz' }[] =
  [
    { key: 'readings', day: 15, title: 'Readings, chapters 4 and 5', kind: 'assignment' },
    { key: 'midterm', day: 20, title: 'Midterm exam', kind: 'quiz' },
    { key: 'lab', day: 23, title: 'Lab report 2', kind: 'assignment' },
    { key: 'quiz4', day: 27, title: 'Quiz 4', kind: 'quiz' },
  ]

/** October 2026 in weeks that begin on Sunday. The month begins on a Thursday. */
export const OCT_2026_CELLS: readonly { day?: number; dueKey?: DueKey }[] = Array.from(
  { length: 35 },
  (_, i) => {
    // Index 4 is the first Thursday, so it gives day 1, and index 34 gives day 31. Indexes 0 to 3
    // give days below 1 and become empty cells.
    const day = i - 3
    return day < 1 ? {} : { day, dueKey: DUE_ITEMS.find((due) => due.day === day)?.key }
  },
)

export const WEIGHT_GROUPS = [
  { group: 'Midterm & Final', weight: '45%' },
  { group: 'Lab Reports', weight: '25%' },
  { group: 'Problem Sets', weight: '20%' },
  { group: 'Quizzes', weight: '10%' },
] as const
