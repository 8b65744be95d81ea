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
}
