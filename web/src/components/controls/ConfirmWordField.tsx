import type { ComponentProps } from 'react'

interface ConfirmWordFieldProps extends Pick<ComponentProps<'input'>, 'aria-label' | 'disabled' | 'value'> {
  word: string
  /** What it's typed for: "confirm". */
  purpose: string
  onType: (typed: string) => void
}

/** Where the user types a word before something is wiped. */
export const ConfirmWordField = ({ word, purpose, onType, ...field }: ConfirmWordFieldProps) => (
  <label className="grid gap-1">
    <span>
      Type <code className="font-mono select-text">{word}</code> to {purpose}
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
