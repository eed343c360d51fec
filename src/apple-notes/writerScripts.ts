// Each script is told by its first line. AppleScript takes two names for one that differ only in their capitals, and the
// user may have a folder of their own called almost like the app's.

const IS_SAME_NAME = `
on isSameName(foundName, wantedName)
	considering case
		return foundName is wantedName
	end considering
end isSameName
`

/** The id of a written note, its account and its two dates. */
const REPORT = `
on isoText(someDate)
	return (someDate as «class isot») as string
end isoText

on report(noteId, accountName, createdAt, modifiedAt)
	set AppleScript's text item delimiters to tab
	return {noteId, accountName, my isoText(createdAt), my isoText(modifiedAt)} as text
end report
`

/** Makes macOS ask the user whether the app may control Notes, and changes nothing there. */
export const PROBE_NOTES_SCRIPT = `-- probe-notes
tell application "Notes" to get name
`

/**
 * Takes the body and the folder. The first account may be one that holds no notes and that the phone never shows. A name
 * given beside the body would stand in the note a second time.
 */
export const CREATE_COPY_SCRIPT = `-- create-copy
${IS_SAME_NAME}${REPORT}
on run argv
	set noteBody to item 1 of argv
	set folderName to item 2 of argv
	tell application "Notes"
		set chosenAccount to account 1
		repeat with someAccount in accounts
			if my isSameName(name of someAccount, "iCloud") then
				set chosenAccount to contents of someAccount
				exit repeat
			end if
		end repeat
		set chosenFolder to missing value
		repeat with someFolder in folders of chosenAccount
			if my isSameName(name of someFolder, folderName) then
				set chosenFolder to contents of someFolder
				exit repeat
			end if
		end repeat
		if chosenFolder is missing value then
			tell chosenAccount to set chosenFolder to make new folder with properties {name:folderName}
		end if
		set newNote to make new note at chosenFolder with properties {body:noteBody}
		set noteId to id of newNote
		set accountName to name of chosenAccount
		set createdAt to creation date of newNote
		set modifiedAt to modification date of newNote
	end tell
	return my report(noteId, accountName, createdAt, modifiedAt)
end run
`

export const notOurs = (folderName: string) =>
  `Not an Pellucrane copy: only notes in the ${folderName} folder are written to.`

/** Takes the note's id, its new body and the folder. Notes can't name a note's folder in one step. */
export const UPDATE_COPY_SCRIPT = `-- update-copy
${IS_SAME_NAME}${REPORT}
on run argv
	set noteId to item 1 of argv
	set noteBody to item 2 of argv
	set folderName to item 3 of argv
	tell application "Notes"
		set foundNote to note id noteId
		set foundFolder to container of foundNote
		set foundName to name of foundFolder
		if not my isSameName(foundName, folderName) then
			error "${notOurs('" & folderName & "')}"
		end if
		set body of foundNote to noteBody
		set accountName to ""
		try
			set foundAccount to container of foundFolder
			set accountName to name of foundAccount
		end try
		set createdAt to creation date of foundNote
		set modifiedAt to modification date of foundNote
	end tell
	return my report(noteId, accountName, createdAt, modifiedAt)
end run
`

/**
 * Takes the note's id, the sound's path, the folder and maybe "only-if-none". For a moment a new note can't be reached by
 * its id. Notes adds one attachment twice, and only where there was none before is it known which ones are new.
 */
export const ATTACH_AUDIO_SCRIPT = `-- attach-audio
${IS_SAME_NAME}
on joined(fields)
	set AppleScript's text item delimiters to tab
	return fields as text
end joined

on run argv
	set noteId to item 1 of argv
	set audioFile to POSIX file (item 2 of argv)
	set folderName to item 3 of argv
	set onlyIfNone to false
	if (count of argv) > 3 then set onlyIfNone to (item 4 of argv) is "only-if-none"

	set foundBy to ""
	set tries to 0
	set lastNumber to 0
	set lastText to ""
	repeat 10 times
		set tries to tries + 1
		try
			tell application "Notes"
				set foundNote to note id noteId
				set foundFolder to container of foundNote
				set foundName to name of foundFolder
			end tell
			if not my isSameName(foundName, folderName) then return "not-ours"
			set foundBy to "id"
		on error errorText number errorNumber
			set lastNumber to errorNumber
			set lastText to errorText
			try
				tell application "Notes"
					repeat with someFolder in folders
						if foundBy is "" and my isSameName(name of someFolder, folderName) then
							repeat with someNote in notes of someFolder
								if (id of someNote) is noteId then
									set foundNote to contents of someNote
									set foundBy to "folder"
									exit repeat
								end if
							end repeat
						end if
					end repeat
				end tell
			end try
		end try
		if foundBy is not "" then exit repeat
		delay 0.2
	end repeat
	if foundBy is "" then return my joined({"note-missing", tries, lastNumber, lastText})

	tell application "Notes" to set countBefore to count of attachments of foundNote
	if onlyIfNone and countBefore > 0 then return my joined({"already", countBefore, tries, foundBy})
	try
		tell application "Notes" to make new attachment at end of attachments of foundNote with data audioFile
	on error errorText number errorNumber
		return my joined({"attach-failed", countBefore, tries, foundBy, errorNumber, errorText})
	end try
	tell application "Notes"
		set countAfter to count of attachments of foundNote
		if countBefore is 0 and countAfter > 1 then
			repeat (countAfter - 1) times
				if (count of attachments of foundNote) is 1 then exit repeat
				delete last attachment of foundNote
			end repeat
		end if
		set countFinal to count of attachments of foundNote
		set attachedName to ""
		try
			if countBefore is 0 then set attachedName to name of attachment 1 of foundNote
		end try
	end tell
	return my joined({countBefore, countAfter, countFinal, tries, foundBy, attachedName})
end run
`

/** Takes the note's id. Answers how many attachments it has, with their names, and on the next lines its text. */
export const READ_COPY_SCRIPT = `-- read-copy
on run argv
	set noteId to item 1 of argv
	tell application "Notes"
		set foundNote to note id noteId
		set attachedNames to (name of attachments of foundNote) as list
		set textNow to plaintext of foundNote
	end tell
	set AppleScript's text item delimiters to tab
	return (({count of attachedNames} & attachedNames) as text) & linefeed & textNow
end run
`

/** Takes the folder. A folder with one note answers an id instead of a list. */
export const LIST_COPY_IDS_SCRIPT = `-- list-copy-ids
${IS_SAME_NAME}
on run argv
	set folderName to item 1 of argv
	set answer to ""
	set AppleScript's text item delimiters to linefeed
	tell application "Notes"
		repeat with someAccount in accounts
			repeat with someFolder in folders of someAccount
				if my isSameName(name of someFolder, folderName) then
					set noteIds to (id of notes of someFolder) as list
					set answer to answer & (noteIds as text) & linefeed
				end if
			end repeat
		end repeat
	end tell
	return answer
end run
`
