/**
 * The fixed content of the study plan: the days of its week and the tasks in the order in which
 * they appear. The notes page draws both, and the demo derives the number of its writing steps
 * from the task list.
 */
export const STUDY_WEEK_DAYS = [
  { dow: 'Mon', num: '19', kind: 'prep' },
  { dow: 'Tue', num: '20', kind: 'midterm' },
  { dow: 'Wed', num: '21', kind: 'prep' },
  { dow: 'Thu', num: '22', kind: 'none' },
  { dow: 'Fri', num: '23', kind: 'lab' },
  { dow: 'Sat', num: '24', kind: 'none' },
  { dow: 'Sun', num: '25', kind: 'none' },
] as const

/**
 * The id must be unique, since it is the React key and the value stored for a tick. The day and
 * the time are text for display and are not parsed.
 */
export interface StudyTask {
  id: string
  title: string
  due: string
  day: string
  tag: string
  tagTone: 'blue' | 'amber' | 'slate' | 'green'
}

export const STUDY_PLAN_TASKS: readonly StudyTask[] = [
  {
    id: 'ch4',
    title: 'Read chapters 4 and 5, do problem set 3',
    due: '7:00 PM',
    day: 'Thu Oct 15',
    tag: 'Reading',
    tagTone: 'blue',
  },
  {
    id: 'quiz',
    title: 'Take the practice exam',
    due: '4:00 PM',
    day: 'Sun Oct 18',
    tag: 'Practice',
    tagTone: 'amber',
  },
  {
    id: 'ch5',
    title: 'Review for the midterm',
    due: '6:30 PM',
    day: 'Mon Oct 19',
    tag: 'Exam Prep',
    tagTone: 'slate',
  },
  {
    id: 'lab-outline',
    title: 'Lab report: data table and outline',
    due: '7:00 PM',
    day: 'Wed Oct 21',
    tag: 'Lab Prep',
    tagTone: 'green',
  },
]
