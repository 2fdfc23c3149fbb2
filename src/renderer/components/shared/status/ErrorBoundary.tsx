import { Component, type ReactNode } from 'react';
import { Failure } from './Failure';

interface Props {
  /** What stands inside, as a sentence begins with it: "This page". */
  name: string;
  /** What failed is tried again when this changes. What works is left alone, with all that was typed into it. */
  resetKey?: unknown;
  /** Puts the sentence where the failed part stood, when that isn't simply the place of this element. */
  frame?(sentence: ReactNode): ReactNode;
  children: ReactNode;
}

/** Keeps a fault in drawing to the part that has it. Without one, React takes the whole window down. */
export class ErrorBoundary extends Component<Props, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError = () => ({ failed: true });

  override componentDidUpdate(propsBefore: Props, stateBefore: { failed: boolean }): void {
    if (stateBefore.failed && this.state.failed && propsBefore.resetKey !== this.props.resetKey) this.retry();
  }

  private readonly retry = (): void => this.setState({ failed: false });

  override render(): ReactNode {
    const { name, frame, children } = this.props;
    if (!this.state.failed) return children;
    const sentence = <Failure sentence={`${name} could not be shown.`} onRetry={this.retry} />;
    return frame ? frame(sentence) : sentence;
  }
}
