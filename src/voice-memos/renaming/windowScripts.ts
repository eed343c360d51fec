// What the app does in the window of Voice Memos, as a person would. Each script is told by its first line. AppleScript takes
// two names for one that differ only in their capitals, unless it's told to consider them.

/**
 * Takes the name that the recording has in the window, its new name, and whether Voice Memos was running before. The list
 * holds only the rows that are in sight, so it's scrolled by steps small enough to miss none. Answers what the window made
 * of the new name.
 */
export const RENAME_SCRIPT = `-- rename-memo
on run argv
	if (count of argv) < 2 then error "usage: findTitle newTitle [wasRunningBefore]"
	set findTitle to item 1 of argv
	set newTitle to item 2 of argv
	set wasRunningBefore to false
	if (count of argv) > 2 then set wasRunningBefore to (item 3 of argv is "1")

	set frontName to missing value
	try
		tell application "System Events" to set frontName to name of first application process whose frontmost is true
	end try
	if wasRunningBefore then
		delay 0.3
	else
		do shell script "open -gj -a VoiceMemos"
		delay 1.0
	end if

	considering case
		tell application "System Events"
			if not (exists process "VoiceMemos") then error "VoiceMemos process not found"
			if (count of windows of process "VoiceMemos") is 0 then error "no VoiceMemos window"
			set memoWindow to window 1 of process "VoiceMemos"

			set searchArea to memoWindow
			set scrollHandle to missing value
			set isListFound to false
			repeat with someElement in (entire contents of memoWindow)
				try
					if role of someElement is "AXButton" and description of someElement contains "," then
						set outerElement to contents of someElement
						repeat 10 times
							set outerElement to value of attribute "AXParent" of outerElement
							if role of outerElement is "AXScrollArea" then
								set isListFound to true
								exit repeat
							end if
						end repeat
					end if
				end try
				if isListFound then exit repeat
			end repeat
			if isListFound then
				set searchArea to outerElement
				try
					set scrollHandle to scroll bar 1 of searchArea
					set value of scrollHandle to 0.0
					delay 0.2
				on error
					set scrollHandle to missing value
				end try
			end if

			set seenTitles to {}
			set foundRow to missing value
			repeat 90 times
				repeat with someElement in (entire contents of searchArea)
					set shownText to missing value
					set isRow to false
					try
						if role of someElement is "AXButton" then
							set shownText to description of someElement
							set isRow to true
						else if role of someElement is "AXTextField" then
							set shownText to value of someElement
						end if
					end try
					if shownText is not missing value and shownText is not "" then
						if seenTitles does not contain {shownText} then set end of seenTitles to shownText
						if isRow and (shownText is findTitle or shownText starts with (findTitle & ",")) then
							set foundRow to contents of someElement
							exit repeat
						end if
					end if
				end repeat
				if foundRow is not missing value or scrollHandle is missing value then exit repeat
				set scrolledTo to value of scrollHandle
				if scrolledTo > 0.999 then exit repeat
				set scrolledTo to scrolledTo + 0.015
				if scrolledTo > 1.0 then set scrolledTo to 1.0
				set value of scrollHandle to scrolledTo
				delay 0.12
			end repeat
			if foundRow is missing value then
				set seenText to ""
				repeat with seenNumber from 1 to (count of seenTitles)
					if seenNumber > 12 then exit repeat
					set seenText to seenText & (item seenNumber of seenTitles) & " | "
				end repeat
				error "recording not found in UI: " & findTitle & " || seen " & (count of seenTitles) & ": " & seenText
			end if

			try
				perform action "AXPress" of foundRow
			end try
			delay 0.5
			-- Only the chosen recording's title can be typed over.
			set titleField to missing value
			repeat 3 times
				repeat with someElement in (entire contents of memoWindow)
					try
						if role of someElement is "AXTextField" and value of someElement is findTitle then
							set titleField to contents of someElement
							exit repeat
						end if
					end try
				end repeat
				if titleField is not missing value then exit repeat
				delay 0.3
			end repeat
			if titleField is missing value then error "title field not found after selecting: " & findTitle

			try
				perform action "AXPress" of titleField
			end try
			delay 0.2
			try
				set focused of titleField to true
			end try
			delay 0.1
			-- Whoever clicked another recording meanwhile has its title there.
			set shownTitle to findTitle
			try
				set shownTitle to value of titleField
			end try
			if shownTitle is not findTitle then error "another recording was chosen instead of: " & findTitle
			try
				set value of titleField to newTitle
			end try
			delay 0.15
			try
				perform action "AXConfirm" of titleField
			end try
			delay 0.15
			try
				set focused of titleField to false
			end try
			try
				set focused of memoWindow to false
			end try
			delay 0.5
			set valueAfter to ""
			try
				set valueAfter to (value of titleField) as text
			end try
		end tell
	end considering

	if frontName is not missing value and frontName is not "VoiceMemos" then
		try
			tell application "System Events" to set frontmost of process frontName to true
		end try
	end if
	return "ok;valAfterConfirm=" & valueAfter
end run
`

/** Answers where the window was. It's moved, never hidden: what is written into a hidden one is lost without an error. */
export const PARK_WINDOW_SCRIPT = `-- park-window
tell application "System Events"
	if not (exists process "VoiceMemos") then return ""
	if (count of windows of process "VoiceMemos") is 0 then return ""
	set {leftEdge, topEdge} to position of window 1 of process "VoiceMemos"
	set position of window 1 of process "VoiceMemos" to {3200, 2400}
	return "{" & leftEdge & ", " & topEdge & "}"
end tell
`

/** Takes the place as the other script tells it. */
export const restoreWindowScript = (place: string) => `-- restore-window
tell application "System Events"
	if not (exists process "VoiceMemos") then return
	if (count of windows of process "VoiceMemos") is 0 then return
	set position of window 1 of process "VoiceMemos" to ${place}
end tell
`
