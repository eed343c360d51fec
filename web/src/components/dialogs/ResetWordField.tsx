/*
 * Draws a labelled text field that asks for the confirming word and passes on what is typed; its
 * owner keeps the text and judges it.
 */
import type { ComponentProps } from 'react'
import { RESET_CONFIRM_WORD } from './startOver.ts'

/**
 * Since `onChange` isn't among the attributes let through, the spread at the end can't replace the
 * field's own handler.
 */
interface ResetWordFieldProps extends Pick<ComponentProps<'input'>, 'aria-label' | 'disabled' | 'value'> {
  /** What the word is typed for, after "Type reset to". */
  purpose: string
  onType: (typed: string) => void
}

export const ResetWordField = ({ purpose, onType, ...field }: ResetWordFieldProps) => (
  <label className="grid gap-1">
    <span>
      Type <code className="font-mono select-text">{RESET_CONFIRM_WORD}</code> to {purpose}
    </span>
    <input
      type="text"
      className="field h-8 px-2"
      spellCheck={false}
      autoCapitalize="off"
      autoComplete="off"
      onChange={(event) => onType(event.target.value)}
      {...field}
    />
  </label>
)
