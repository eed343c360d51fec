/**
 * Offers named presets for settings that are kept elsewhere. While value is null, an extra
 * “Custom” option is displayed that can't be picked; it goes once a preset matches. Choosing one
 * only passes its id to onChoose, and the caller changes the settings.
 */
interface PresetChoiceProps {
  label: string
  name: string
  presets: readonly { id: string; label: string }[]
  /** Null for settings of the user's own. */
  value: string | null
  disabled: boolean
  onChoose: (id: string) => void
}

export const PresetChoice = ({ label, name, presets, value, disabled, onChoose }: PresetChoiceProps) => (
  <div className="effect-value" aria-disabled={disabled}>
    <span>{label}</span>
    <select
      aria-label={name}
      className="field"
      value={value ?? ''}
      disabled={disabled}
      onChange={({ target }) => onChoose(target.value)}
    >
      {value === null && (
        <option value="" disabled>
          Custom
        </option>
      )}
      {presets.map((preset) => (
        <option key={preset.id} value={preset.id}>
          {preset.label}
        </option>
      ))}
    </select>
  </div>
)
