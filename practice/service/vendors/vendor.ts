/** A vendor's servers, by host. Each host answers as the vendor would, as far as Jarn asks. */
export interface PlayedVendor {
  hosts: Record<string, (request: Request, url: URL) => Response | Promise<Response>>
  /** What a test or a developer may look at. */
  contents: object
}

export const refused = (status: number, error: object): Response => Response.json({ error }, { status })
