/*
 * Draws the form for name, email, phone and links. It keeps no values: the draft comes in, and
 * each edit goes out as a new draft through onChange. The errors come in ready made, but those of
 * the single fields show only once the field has been left, while the one for the links shows at
 * once. Setup changes the order, requires the email and drops the phone.
 */
import { CircleAlert, Plus, X } from 'lucide-react'
import { type ComponentProps, useId, useRef, useState } from 'react'
import { PROFILE_TEXT_MAX_CHARS, type ProfileDraft } from '#shared/profile.ts'
import type { ProfileErrors } from '../../data/profileForm.ts'
import { mergeClassNames } from '../../lib/classNames.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'

const FIELD = 'field h-8 w-full px-2 select-text'

interface ProfileFieldLabelProps extends ComponentProps<'input'> {
  label: string
  /** In parentheses after the label. */
  note?: string | undefined
  hint?: string | undefined
  error?: string | undefined
}

/** A field with its caption above it, and under it what's wrong. */
function ProfileFieldLabel({ label, note, hint, error, className, ...input }: ProfileFieldLabelProps) {
  // Ties the caption, the input and the line below together. It is set after the spread, so a
  // passed id can't break the tie.
  const id = useId()
  // An error takes the place of the hint, so there is one line at most. Where a hint stood, the
  // line was there already and needs no negative margin; without one the line is new and would
  // push the rest down.
  const below = error ?? hint
  return (
    <div className={className}>
      <label htmlFor={id} className="block pb-1">
        {input.required && <span aria-hidden>* </span>}
        {label}
        {note && <span className="text-soft"> ({note})</span>}
      </label>
      <input
        {...input}
        id={id}
        // The server would refuse all settings for a longer one.
        maxLength={PROFILE_TEXT_MAX_CHARS}
        className={mergeClassNames(FIELD, error && 'border-text')}
        aria-invalid={Boolean(error)}
        aria-describedby={below && `${id}below`}
      />
      {below && (
        <p
          id={`${id}below`}
          className={mergeClassNames(
            'flex items-center gap-1 pt-1 text-small text-soft',
            error && 'font-medium text-text',
            // It stands in the gap: what is being pressed when the field is left must not move away.
            error && !hint && '-mb-5',
          )}
        >
          {error && <CircleAlert aria-hidden className="size-3" />}
          {below}
        </p>
      )}
    </div>
  )
}

interface ProfileFieldsProps {
  draft: ProfileDraft
  errors: ProfileErrors
  onChange: (draft: ProfileDraft) => void
  /** A field was left; given the draft when what it says isn't drawn yet. */
  onBlur?: ((draft?: ProfileDraft) => void) | undefined
  /** Setup asks for the email address first, and for no phone. */
  setup?: boolean
}

/** Who the user is. */
export function ProfileFields({ draft, errors, onChange, onBlur, setup = false }: ProfileFieldsProps) {
  const text = useSetupText()
  // Keys are added and not taken out: once a field has been left, its error follows each keystroke
  // while the user corrects it. The last name is noted too, but shows no error.
  const [left, setLeft] = useState<ReadonlySet<string>>(new Set())

  /** Nobody is told of a mistake while they still type. */
  const field = (key: 'firstName' | 'lastName' | 'email' | 'phone') => ({
    value: draft[key],
    error: key !== 'lastName' && left.has(key) ? errors[key] : undefined,
    onChange: (event: { target: HTMLInputElement }) => onChange({ ...draft, [key]: event.target.value }),
    onBlur: () => {
      // A new set is made because React compares by identity and would not render again for the
      // same one changed in place.
      setLeft((before) => new Set(before).add(key))
      // No draft is passed, since what was typed has already gone out through onChange.
      onBlur?.()
    },
  })

  const names = (
    <>
      <ProfileFieldLabel
        {...field('firstName')}
        type="text"
        autoComplete="given-name"
        label={text('name', 'firstName')}
        note={text('name', 'firstNameWhy')}
      />
      <ProfileFieldLabel
        {...field('lastName')}
        type="text"
        autoComplete="family-name"
        label={text('name', 'lastName')}
      />
    </>
  )
  // Outside setup the spread adds nothing. In setup it makes the field span both columns, marks it
  // as required and gives it a hint, so its error replaces a line that already stands.
  const email = (
    <ProfileFieldLabel
      {...field('email')}
      type="email"
      autoComplete="email"
      label={text('name', 'email')}
      {...(setup && {
        className: 'col-span-full',
        required: true,
        note: text('name', 'required'),
        hint: text('name', 'emailHint'),
      })}
    />
  )

  // The row gap and the negative margin of the error line have the same size and belong together:
  // the error grows into the gap. Changing one alone would make the rows jump when a field is
  // left.
  return (
    <div className="grid grid-cols-2 gap-x-3 gap-y-5">
      {setup ? (
        <>
          {email}
          {names}
        </>
      ) : (
        <>
          {names}
          {email}
          <ProfileFieldLabel
            {...field('phone')}
            type="tel"
            autoComplete="tel"
            label="Phone"
            note="not required"
          />
        </>
      )}
      <ProfileLinks draft={draft} error={errors.links} onChange={onChange} onBlur={onBlur} />
    </div>
  )
}

interface ProfileLinksProps extends Pick<ProfileFieldsProps, 'draft' | 'onChange' | 'onBlur'> {
  error: string | undefined
}

function ProfileLinks({ draft, error, onChange, onBlur }: ProfileLinksProps) {
  const text = useSetupText()
  const id = useId()
  const addButton = useRef<HTMLButtonElement>(null)
  // Carries the wish to focus from the press to the moment the new input is mounted. As a ref it
  // causes no rendering of its own.
  const isAdding = useRef(false)
  const { links } = draft

  const add = () => {
    isAdding.current = true
    onChange({ ...draft, links: [...links, ''] })
  }
  // The draft in the props is still the old one here, so the shortened copy goes to both
  // callbacks; onBlur without it would work with the removed link. The focus moves to the add
  // button because the pressed one is about to vanish and would take the focus with it.
  const remove = (index: number) => {
    const next = { ...draft, links: links.toSpliced(index, 1) }
    onChange(next)
    onBlur?.(next)
    addButton.current?.focus()
  }

  return (
    <fieldset className="col-span-full" aria-labelledby={id}>
      <div className="flex items-center gap-2">
        <span id={id}>{text('name', 'links')}</span>
        <button ref={addButton} type="button" className="nb-btn size-sm" onClick={add}>
          <Plus aria-hidden className="size-3.5" />
          {text('name', 'addLink')}
        </button>
      </div>
      {links.map((link, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a link has nothing but its place to be known by.
        <div key={index} className="flex items-center gap-1 pt-1">
          <input
            // Whoever adds a link wants to type it.
            ref={(field) => {
              // React calls this inline ref anew on each rendering, with null when it lets go.
              // Without the flag, typing in any field would throw the focus to the last link. If
              // there were two links, adding makes three, and only index 2 passes; it clears the
              // flag before taking the focus.
              if (!field || !isAdding.current || index < links.length - 1) return
              isAdding.current = false
              field.focus()
            }}
            type="url"
            aria-label={text('name', 'linkAria', { n: index + 1 })}
            placeholder={text('name', 'linkPlaceholder')}
            className={FIELD}
            value={link}
            onChange={(event) => onChange({ ...draft, links: links.with(index, event.target.value) })}
            onBlur={() => onBlur?.()}
          />
          <button
            type="button"
            className="nb-btn size-icon"
            aria-label={text('name', 'removeLinkAria', { n: index + 1 })}
            onClick={() => remove(index)}
          >
            <X aria-hidden className="size-3.5" />
          </button>
        </div>
      ))}
      {error && (
        <p role="alert" className="flex items-center gap-1 pt-1 text-small font-medium text-text">
          <CircleAlert aria-hidden className="size-3" />
          {error}
        </p>
      )}
    </fieldset>
  )
}
