import { z } from 'zod'

const VERDICT_IMAGE_MAX_BASE64_CHARS = 600_000

const VerdictImage = z.object({
  format: z.enum(['png', 'jpg']),
  dataBase64: z
    .string()
    .min(4)
    .max(VERDICT_IMAGE_MAX_BASE64_CHARS)
    .regex(/^[A-Za-z\d+/]+={0,2}$/)
    .refine(({ length }) => length % 4 === 0),
})

/** Returns the image without any other fields, or undefined when it may not be sent. */
export const validVerdictImage = (image: unknown) => VerdictImage.safeParse(image).data
