export interface FileRequest {
  title: string
  buttonLabel: string
  /** Extensions have no dot; "*" stands for every file. */
  filters: { name: string; extensions: string[] }[]
  /** Lets the user choose one folder, and no files. */
  folder?: true
}

export interface FilePicker {
  /** Lets the user choose one or more files. Returns their paths, or none when the user cancels. */
  pickFiles(request: FileRequest): Promise<string[]>
  /** When the user was last choosing files: the current time while they choose, and 0 when they never did. */
  lastOpenAt(): number
}

export function filePickerOf(pickFiles: FilePicker['pickFiles']): FilePicker {
  let open = 0
  let closedAt = 0
  return {
    async pickFiles(request) {
      open += 1
      try {
        return await pickFiles(request)
      } finally {
        open -= 1
        closedAt = Date.now()
      }
    },
    lastOpenAt: () => (open > 0 ? Date.now() : closedAt),
  }
}
