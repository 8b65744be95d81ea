/**
 * The table demo's script and its circled ask name these lines.
 */
export const TABLE_LINES = {
  'd3-ask': 'Hold {point}, circle the user ID column with your mouse, and ask.',
  'd3-fk': 'This column is a foreign key. It says which user each habit belongs to.',
} as const
