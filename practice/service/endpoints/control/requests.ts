import { control, json } from '../../endpoint.ts'

/** The requests that came, oldest first, but for those of the control path itself. */
export const GET = control((_call, { requests }) => json(requests.list()))
