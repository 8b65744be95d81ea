/**
 * These tests go by the reported role or subrole alone; a missing subrole is neither password nor
 * dialog.
 */
export const isTextField = (role: string): boolean =>
  role === 'AXTextField' || role === 'AXTextArea' || role === 'AXComboBox'

export const isPassword = (subrole: string | undefined): boolean => subrole === 'AXSecureTextField'

export const isDialog = (subrole: string | undefined): boolean =>
  subrole === 'AXDialog' || subrole === 'AXSystemDialog'
