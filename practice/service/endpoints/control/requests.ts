import { json } from '../../../../service/http/endpoint.ts'
import { control } from '../../practice-service.ts'

/** The requests that came, oldest first, but for those of the control path itself. */
export const GET = control((_call, { requests }) => json(requests.list()))
