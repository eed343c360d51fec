import { copyText } from './copyText.ts'

/** The copy command copies what is selected, so the text stands in the page for that moment, unseen. */
function copySelected(text: string) {
  const focused = document.activeElement
  // Under an open dialog nothing can be selected.
  const place = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body
  const area = document.createElement('textarea')
  area.value = text
  area.readOnly = true
  area.style.cssText = 'position: fixed; opacity: 0'
  place.append(area)
  try {
    area.select()
    return document.execCommand('copy')
  } finally {
    area.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}

export const copyTextInPage = (text: string) =>
  copyText(text, { clipboard: navigator.clipboard, execCopy: copySelected })
