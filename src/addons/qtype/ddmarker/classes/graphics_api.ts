/*
 * Turns the zones of a marker question into SVG shapes and finds the point for a zone's label. The
 * numbers stay in the picture's own pixels, and the view box leaves it to the browser to scale the
 * shapes.
 */
import type { QuestionMarkerZone } from '@core/site-protocol/question-dragging';
import type { CoreCoordinates } from '@core/singletons/dom';

/**
 * Shapes have to be created in this namespace; as plain HTML elements they wouldn't be drawn.
 */
const SVG = 'http://www.w3.org/2000/svg';

/** A drawing that lies over a picture and has the picture's own pixels. */
export function createDrawing(width: number, height: number): SVGElement {
    return createShape('svg', { viewBox: `0 0 ${width} ${height}`, 'aria-hidden': 'true' });
}

export function drawZone(zone: QuestionMarkerZone): SVGElement {
    switch (zone.shape) {
        case 'circle':
            return createShape('circle', { cx: zone.x, cy: zone.y, r: zone.radius });
        case 'rectangle':
            return createShape('rect', { x: zone.x, y: zone.y, width: zone.width, height: zone.height });
        case 'polygon':
            // Each pair turns into text with a comma, so [[1, 2], [3, 4]] becomes "1,2 3,4".
            return createShape('polygon', { points: zone.points.join(' ') });
    }
}

/** Where the name of a zone stands. */
export function getMiddle(zone: QuestionMarkerZone): CoreCoordinates {
    switch (zone.shape) {
        case 'circle':
            return { x: zone.x, y: zone.y };
        case 'rectangle':
            return { x: zone.x + zone.width / 2, y: zone.y + zone.height / 2 };
        case 'polygon': {
            // The mean of the corners, not the centre of the area: 0,0 and 30,0 and 0,30 give
            // 10,10.
            const sum = zone.points.reduce((total, [x, y]) => ({ x: total.x + x, y: total.y + y }), { x: 0, y: 0 });

            return { x: sum.x / zone.points.length, y: sum.y / zone.points.length };
        }
    }
}

function createShape(name: string, attributes: Record<string, string | number>): SVGElement {
    const element = document.createElementNS(SVG, name) as SVGElement;
    Object.entries(attributes).forEach(([attribute, value]) => element.setAttribute(attribute, String(value)));

    return element;
}
