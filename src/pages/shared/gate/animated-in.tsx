import './animated-in.css';
import { clsx } from 'clsx';
import type { ReactNode } from 'react';

interface AnimatedInProps {
  /** Delay in milliseconds. Increasing delays let several blocks appear one after another. */
  delay?: number;
  className?: string | undefined;
  children?: ReactNode;
}

export function AnimatedIn({ delay = 0, className, children }: AnimatedInProps) {
  return (
    <div className={clsx('lumarek-onboarding-content-in', className)} style={{ animationDelay: `${delay}ms` }}>
      {children}
    </div>
  );
}
