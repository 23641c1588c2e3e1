// What flies in a celebration: rockets, their sparks, and ribbons from both sides. It knows only its canvas; lengths are
// pixels of the page, times seconds, unless they say otherwise.

interface Rocket {
  readonly x: number;
  y: number;
  /** Where it bursts. */
  readonly target: number;
  readonly speed: number;
  readonly color: string;
  readonly large: boolean;
}

interface Particle {
  x: number;
  y: number;
  vx: number;
  vy: number;
  age: number;
  readonly life: number;
  readonly color: string;
  readonly size: number;
  /** How fast a ribbon turns. Sparks have none. */
  readonly spin?: number;
  angle: number;
}

export interface Fireworks {
  /** How many rockets have started. */
  readonly bursts: number;
  readonly particles: number;
  /** `elapsed` is in milliseconds. */
  draw(context: CanvasRenderingContext2D, width: number, height: number, elapsed: number, step: number): void;
}

const PALETTE = ['#14e1ee', '#42a0ff', '#a77bff', '#ed78c1', '#ffd65c', '#ffffff'];
/** When the rockets start, and until when ribbons fly, in milliseconds. */
const LAUNCHES = [0, 420, 900, 1550, 2200, 2950, 3700, 4550, 5300, 6100, 6900];
const CONFETTI = 4700;
const VOLLEY = 0.1;
const RIBBONS = 9;
export const MOST_PARTICLES = 1050;
const TURN = 2 * Math.PI;
/** How far below the page things begin, and how much further they fall: nothing appears or vanishes in sight. */
const BELOW = 12;
const GONE = 80;

const colorAt = (index: number) => PALETTE[index % PALETTE.length] ?? '';

export function createFireworks(): Fireworks {
  const between = (from: number, to: number) => from + Math.random() * (to - from);
  let bursts = 0;
  let rockets: Rocket[] = [];
  let particles: Particle[] = [];
  let sinceVolley = 0;

  const add = (particle: Particle) => {
    if (particles.length < MOST_PARTICLES) particles.push(particle);
  };

  function launch(width: number, height: number): void {
    const index = bursts++;
    rockets.push({
      x: width * (0.14 + ((index * 37) % 73) / 100),
      y: height + BELOW,
      target: height * (0.13 + ((index * 19) % 29) / 100),
      speed: between(420, 620),
      // The last colour, white, is for sparks.
      color: colorAt(index % (PALETTE.length - 1)),
      large: index % 3 === 0,
    });
  }

  function burst({ x, y, color, large }: Rocket): void {
    const count = large ? 150 : 110;
    for (let index = 0; index < count; index++) {
      const direction = (index / count) * TURN + between(-0.025, 0.025);
      const speed = large ? between(95, 280) : between(75, 220);
      add({
        x,
        y,
        vx: Math.cos(direction) * speed,
        vy: Math.sin(direction) * speed,
        age: 0,
        life: between(1.3, 2.3),
        color: index % 5 === 0 ? colorAt(bursts + index) : color,
        size: between(1.4, 3.1),
        angle: 0,
      });
    }
  }

  function throwRibbons(width: number, height: number): void {
    for (let index = 0; index < RIBBONS; index++) {
      for (const side of [1, -1]) {
        add({
          x: side > 0 ? between(-25, width * 0.1) : between(width * 0.9, width + 25),
          y: height + BELOW,
          vx: side * between(80, 240),
          vy: -between(440, 750),
          age: 0,
          life: between(3, 4.8),
          color: colorAt(Math.floor(Math.random() * PALETTE.length)),
          size: between(4, 9),
          angle: between(0, Math.PI),
          spin: between(-7, 7),
        });
      }
    }
  }

  function rise(context: CanvasRenderingContext2D, step: number): void {
    context.globalAlpha = 0.8;
    context.lineWidth = 2;
    rockets = rockets.filter((rocket) => {
      rocket.y -= rocket.speed * step;
      line(context, rocket.color, rocket.x, rocket.y, rocket.x, rocket.y + 24);
      if (rocket.y > rocket.target) return true;
      burst(rocket);
      return false;
    });
  }

  /** Moves and draws a particle, and tells whether it still flies. */
  function fly(context: CanvasRenderingContext2D, particle: Particle, height: number, step: number): boolean {
    particle.age += step;
    const { x, y, age, life, color, size, spin } = particle;
    if (age >= life || y > height + GONE) return false;
    const isRibbon = spin !== undefined;
    particle.x += particle.vx * step;
    particle.y += particle.vy * step;
    particle.vy += (isRibbon ? 235 : 70) * step;
    particle.vx *= (isRibbon ? 0.997 : 0.993) ** (60 * step);
    context.globalAlpha = Math.min(1, (life - age) / 0.7);
    context.fillStyle = color;
    if (isRibbon) {
      particle.angle += spin * step;
      context.translate(particle.x, particle.y);
      context.rotate(particle.angle);
      context.fillRect(-size / 2, -size / 3, size, Math.max(1, Math.cos(9 * age) * 0.65 * size));
      context.rotate(-particle.angle);
      context.translate(-particle.x, -particle.y);
    } else {
      context.lineWidth = size;
      line(context, color, x, y, particle.x, particle.y);
      context.beginPath();
      context.arc(particle.x, particle.y, 0.65 * size, 0, TURN);
      context.fill();
    }
    return true;
  }

  return {
    get bursts() {
      return bursts;
    },
    get particles() {
      return particles.length;
    },
    draw(context, width, height, elapsed, step) {
      while ((LAUNCHES[bursts] ?? Number.POSITIVE_INFINITY) <= elapsed) launch(width, height);
      if (elapsed <= CONFETTI) sinceVolley += step;
      for (; sinceVolley >= VOLLEY; sinceVolley -= VOLLEY) throwRibbons(width, height);
      rise(context, step);
      particles = particles.filter((particle) => fly(context, particle, height, step));
    },
  };
}

function line(context: CanvasRenderingContext2D, color: string, x: number, y: number, toX: number, toY: number): void {
  context.strokeStyle = color;
  context.beginPath();
  context.moveTo(x, y);
  context.lineTo(toX, toY);
  context.stroke();
}
