/** What people mainly use Jarn for; they pick one. */
export const USE_CASE_IDS = ['school', 'work', 'building', 'everyday'] as const
export type UseCaseId = (typeof USE_CASE_IDS)[number]

/**
 * The cast lets `includes` take a value of any type. The match is exact, so "School", null and
 * undefined give false.
 */
export function isUseCaseId(value: unknown): value is UseCaseId {
  return (USE_CASE_IDS as readonly unknown[]).includes(value)
}

interface UseCaseOption {
  id: UseCaseId
  label: string
  subtitle: string
  detail: string
}

/**
 * The type checks that each `id` is a known use case, but not that each use case has an entry. A
 * new id in `USE_CASE_IDS` compiles without one here, so both lists must be extended together.
 */
export const USE_CASE_OPTIONS: readonly UseCaseOption[] = [
  {
    id: 'school',
    label: 'School',
    subtitle: 'Classes, papers & exams',
    detail: 'Study plans and plain-language slide breakdowns',
  },
  {
    id: 'work',
    label: 'Work',
    subtitle: 'Sheets, email & decks',
    detail: 'Formula fixes, inbox triage, and weekly reports',
  },
  {
    id: 'building',
    label: 'Building',
    subtitle: 'Apps, sites & shipping',
    detail: 'Live builds, previews, and backend checks',
  },
  {
    id: 'everyday',
    label: 'Everyday',
    subtitle: 'Trips, bills & errands',
    detail: 'Flight compares, bill checks, and web errands',
  },
]
