import { Button, type ButtonProps } from './Button';

/** A button that is only a sign: its title is the hover text and what a screen reader says. */
export const GlyphButton = ({ glyph, ...rest }: Omit<ButtonProps, 'children'> & { glyph: string; title: string }) => (
  <Button tone="quiet" aria-label={rest.title} {...rest}>
    {glyph}
  </Button>
);
