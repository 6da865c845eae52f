// @ts-nocheck
var Demo = Demo || {};

/** What the parts of these contents share. */
Demo.Look = {
    version: '1',

    button: function (text, act) {
        return H5P.jQuery('<button type="button"></button>').text(text).on('click', act);
    },
};
