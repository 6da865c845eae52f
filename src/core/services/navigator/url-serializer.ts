import { Injectable } from '@angular/core';
import { DefaultUrlSerializer, type UrlTree } from '@angular/router';

/**
 * Reads each parameter of an address as a text, which is the last one if the address repeats the parameter. Angular would make
 * an array of them, and a page would take that for an object that the app itself has passed.
 */
@Injectable()
export class TextUrlSerializer extends DefaultUrlSerializer {
    override parse(url: string): UrlTree {
        const tree = super.parse(url);

        for (const [name, value] of Object.entries<string | string[]>(tree.queryParams)) {
            if (Array.isArray(value)) {
                tree.queryParams[name] = value.at(-1);
            }
        }

        return tree;
    }
}
