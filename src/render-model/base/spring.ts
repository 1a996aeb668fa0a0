/** Constants of a damped spring; the time unit is seconds. */
export interface SpringConfig {
  stiffness: number;
  damping: number;
  mass: number;
}

interface SpringState {
  pos: number;
  vel: number;
}

/** Coefficients of a step with a fixed length, for a spring's distance and velocity. */
export interface SpringStep {
  distanceFromDistance: number;
  distanceFromVelocity: number;
  velocityFromDistance: number;
  velocityFromVelocity: number;
}

const restingStep: SpringStep = {
  distanceFromDistance: 1,
  distanceFromVelocity: 0,
  velocityFromDistance: 0,
  velocityFromVelocity: 1,
};

/** Solves the spring's equation exactly for steps of `dtSeconds`. Use it for many steps of equal length. */
export const planSpringStep = ({ stiffness, damping, mass }: SpringConfig, dtSeconds: number): SpringStep => {
  if (!(dtSeconds > 0 && stiffness > 0 && mass > 0)) return restingStep;
  const frequency = Math.sqrt(stiffness / mass);
  const ratio = damping / (2 * Math.sqrt(stiffness * mass));

  if (Math.abs(ratio - 1) < 1e-6) {
    const decay = Math.exp(-frequency * dtSeconds);
    return {
      distanceFromDistance: decay * (1 + frequency * dtSeconds),
      distanceFromVelocity: decay * dtSeconds,
      velocityFromDistance: -decay * frequency * frequency * dtSeconds,
      velocityFromVelocity: decay * (1 - frequency * dtSeconds),
    };
  }

  if (ratio < 1) {
    const decayRate = ratio * frequency;
    const damped = frequency * Math.sqrt(1 - ratio * ratio);
    const decay = Math.exp(-decayRate * dtSeconds);
    const cosine = decay * Math.cos(damped * dtSeconds);
    const sine = (decay * Math.sin(damped * dtSeconds)) / damped;
    return {
      distanceFromDistance: cosine + decayRate * sine,
      distanceFromVelocity: sine,
      velocityFromDistance: -frequency * frequency * sine,
      velocityFromVelocity: cosine - decayRate * sine,
    };
  }

  const spread = Math.sqrt(ratio * ratio - 1);
  const slowRate = frequency * (-ratio + spread);
  const fastRate = frequency * (-ratio - spread);
  const slow = Math.exp(slowRate * dtSeconds);
  const fast = Math.exp(fastRate * dtSeconds);
  const between = fastRate - slowRate;
  return {
    distanceFromDistance: (fastRate * slow - slowRate * fast) / between,
    distanceFromVelocity: (fast - slow) / between,
    velocityFromDistance: (slowRate * fastRate * (slow - fast)) / between,
    velocityFromVelocity: (fastRate * fast - slowRate * slow) / between,
  };
};

/** Calculates an exact step of a damped spring. With invalid values, the state is returned unchanged. */
export const analyticalSpringStep = (
  position: number,
  velocity: number,
  target: number,
  springConfig: SpringConfig,
  dtSeconds: number,
): SpringState => {
  const step = planSpringStep(springConfig, dtSeconds);
  if (step === restingStep) return { pos: position, vel: velocity };
  const distance = position - target;
  return {
    pos: target + step.distanceFromDistance * distance + step.distanceFromVelocity * velocity,
    vel: step.velocityFromDistance * distance + step.velocityFromVelocity * velocity,
  };
};
