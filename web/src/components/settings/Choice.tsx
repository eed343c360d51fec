/**
 * Draws a native select over a list of strings and reports the chosen one with its own type. The
 * choice is looked up by its position in `options`, as the DOM only knows plain strings; if
 * nothing is there, the current value is reported again. Each option is a React key too, so no two
 * may be equal.
 */
interface ChoiceProps<Option extends string> {
  label: string
  options: readonly Option[]
  textOf: (option: Option) => string
  value: Option
  onChoose: (option: Option) => void
}

/** One of a few options, each with what it means. */
export function Choice<Option extends string>({
  label,
  options,
  textOf,
  value,
  onChoose,
}: ChoiceProps<Option>) {
  return (
    <select
      aria-label={label}
      className="field h-8 justify-self-start px-2"
      value={value}
      onChange={({ target }) => onChoose(options[target.selectedIndex] ?? value)}
    >
      {options.map((option) => (
        <option key={option} value={option}>
          {textOf(option)}
        </option>
      ))}
    </select>
  )
}
