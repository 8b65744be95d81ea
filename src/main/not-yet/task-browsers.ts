/** The browsers of background tasks, which would send pictures of their pages. */
export const taskBrowsers = { source: () => undefined }
