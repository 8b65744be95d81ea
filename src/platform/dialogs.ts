export interface MessageBox {
  type: 'info' | 'warning' | 'question' | 'error'
  message: string
  detail?: string
  buttons: string[]
  /** Indexes into `buttons`: the one that Return presses, and the result of closing the box. */
  defaultButton?: number
  cancelButton?: number
}

export interface Dialogs {
  /** The index of the button that was pressed. */
  showMessage(box: MessageBox): Promise<number>
}
