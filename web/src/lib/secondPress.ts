/**
 * The second press of a double click means what stood under the pointer at the first. Where that goes away at once, the
 * press would reach what has taken its place.
 */
export const isSecondPress = ({ detail }: Pick<UIEvent, 'detail'>) => detail > 1
