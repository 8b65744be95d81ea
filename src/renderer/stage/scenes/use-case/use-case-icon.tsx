/*
 * Draws the small line icon of a use case, looked up by its id.
 */
import type { UseCaseId } from '../../../../shared/backend/use-cases.ts'

/**
 * The Record type demands a path for every UseCaseId. Coordinates are in units of the 26 by 26
 * viewBox.
 */
const PATHS: Record<UseCaseId, string> = {
  school: 'M13 5 2.500 10 13 15l10.500-5ZM6.500 12v6c3.500 3 9.500 3 13 0v-6M23.500 10v7',
  work: 'M3.500 8.500h19v12h-19ZM9 8.500v-3h8v3M3.500 13.500c6 3 13 3 19 0',
  building:
    'M3.500 5h19v16h-19ZM3.500 9h19M10.500 12.500 8 15l2.500 2.500M15.500 12.500 18 15l-2.500 2.500M14 12l-2 6',
  everyday: 'M5 9h16l1.500 13h-19ZM9 12V7.500a4 4 0 0 1 8 0V12',
}

/**
 * The stroke takes the surrounding text colour, and screen readers skip the icon.
 */
export const UseCaseIcon = ({ id }: { id: UseCaseId }) => (
  <svg
    width="26"
    height="26"
    viewBox="0 0 26 26"
    fill="none"
    stroke="currentColor"
    strokeWidth="1.75"
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden="true"
  >
    <path d={PATHS[id]} />
  </svg>
)
