/** Whoever starts the app in a terminal reads there what it says and what went wrong. Its whole log stands in `app.log`. */
export const isForTerminal = (line: string) => !/^\{"timestamp":"[^"]+","level":"(debug|info)"/.test(line)
