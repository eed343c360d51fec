import { copyText } from './copyText.ts'

/** The copy command copies what is selected, so the text stands in the page for that moment, unseen. */
function copySelected(text: string) {
  const area = document.createElement('textarea')
  area.value = text
  area.readOnly = true
  area.style.cssText = 'position: fixed; opacity: 0'
  document.body.append(area)
  try {
    area.select()
    return document.execCommand('copy')
  } finally {
    area.remove()
  }
}

export const copyTextInPage = (text: string) =>
  copyText(text, { clipboard: navigator.clipboard, execCopy: copySelected })
