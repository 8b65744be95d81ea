import { z } from 'zod'

// The pages' content security policy forbids the code that schemas are compiled into otherwise.
z.config({ jitless: true })

export { z }
