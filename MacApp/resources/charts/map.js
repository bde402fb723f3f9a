// The world map.
'use strict';

const ANTARCTICA = '010';

/**
 * Projects a point of the globe onto the map. The Equal Earth projection shows the areas of all countries at the same
 * scale.
 */
function projectEqualEarth([longitude, latitude]) {
    const [a1, a2, a3, a4] = [1.340264, -0.081106, 0.000893, 0.003796];
    const m = Math.sqrt(3) / 2;
    const t = Math.asin(m * Math.sin(latitude * Math.PI / 180));
    const x = longitude * Math.cos(t) / (m * (a1 + 3 * a2 * t ** 2 + t ** 6 * (7 * a3 + 9 * a4 * t ** 2)));
    return [x, t * (a1 + a2 * t ** 2 + t ** 6 * (a3 + a4 * t ** 2)) * 180 / Math.PI];
}

/**
 * Projects the outline of a country. If it crosses the date line, its western part moves to the eastern edge of the
 * map. Otherwise the outline would stretch across the whole map.
 */
function projectRing(ring) {
    const crosses = ring.some((point, i) => i > 0 && Math.abs(point[0] - ring[i - 1][0]) > 180);
    return ring.map(([x, y]) => projectEqualEarth([crosses && x < 0 ? x + 360 : x, y]));
}

/** Returns the ISO codes of all countries on the map. The first call creates the map. */
function getCountriesOnMap() {
    if (!echarts.getMap('world')) {
        const codes = new Map(countryCodes.map(([letters, , number]) => [number, letters]));
        const outline = ({id, properties, geometry: {type, coordinates}}) => ({
            type: 'Feature',
            properties: {name: codes.get(id) ?? properties.name},
            geometry: {
                type: 'MultiPolygon',
                coordinates: (type === 'Polygon' ? [coordinates] : coordinates).map(rings => rings.map(projectRing)),
            },
        });
        const {features} = topojson.feature(worldAtlas, worldAtlas.objects.countries);
        const shown = features.filter(({id}) => id !== ANTARCTICA);
        echarts.registerMap('world', {type: 'FeatureCollection', features: shown.map(outline)});
    }
    return new Set(echarts.getMap('world').geoJSON.features.map(({properties}) => properties.name));
}

/**
 * Returns a legend for the colours of the map. The steps between its colours are equal, those between its values are
 * not.
 */
function createColourScale(metric, largest, shade) {
    const {isMoney} = measures[metric];
    const steps = [1 / 16, 1 / 4, 9 / 16, 1].map(share => isMoney ? largest * share : Math.ceil(largest * share));
    const formatNumber = isMoney ? format.briefMoney : format.briefCount;
    return createLegend([...new Set(steps)].map(value => ({name: formatNumber(value), color: shade(value)})));
}

function drawMap(body, sums, {yMetricIDs: [y]}) {
    const codesOnMap = getCountriesOnMap();
    const all = sums.getGroups(Metric.MapPlace);
    const byCode = new Map(all.filter(({key}) => codesOnMap.has(key)).map(group => [group.key, group]));
    const largest = Math.max(1, ...[...byCode.values()].map(measures[y].getValue));
    // One country often has half of all sales. The square root makes the colours of the others easier to distinguish.
    const strength = value => 0.18 + 0.82 * Math.sqrt(Math.max(value, 0) / largest);
    const shade = value => echarts.color.lerp(strength(value), [getCssVariable('land'), getMeasureColour(y)]);
    const region = ([name, group]) => {
        const value = measures[y].getValue(group);
        const areaColor = shade(value);
        return {name, value, itemStyle: {areaColor}, emphasis: {itemStyle: {areaColor}}};
    };
    const getCountryName = code => code.length === 2 ? countryNames.of(code) : code;
    const ranked = [...byCode.values()].sort((a, b) => measures[y].getValue(b) - measures[y].getValue(a));
    drawPlot(body.appendChild(createElement('div.map')), {
        series: [{
            type: 'map',
            map: 'world',
            aspectScale: 1,
            preserveAspect: true,
            left: 0,
            right: 0,
            top: 0,
            bottom: 0,
            selectedMode: false,
            itemStyle: {areaColor: getCssVariable('land'), borderColor: getCssVariable('content'), borderWidth: 0.5},
            emphasis: {
                label: {show: false},
                itemStyle: {areaColor: getCssVariable('land'), borderColor: getCssVariable('text')}
            },
            data: [...byCode].map(region),
        }],
        description: describeValues(ranked.map(({key}) => getCountryName(key)),
                                    [{values: ranked.map(group => formatValue(y, group))}]),
        tooltip: {
            formatter: ({name}) =>
                createMeasuresTooltip(getCountryName(name), byCode.get(name) ?? createEmptyGroup(name), [y])
        },
    });
    if (byCode.size)
        body.append(createColourScale(y, largest, shade));
    const elsewhere = all.filter(({key}) => !codesOnMap.has(key));
    if (elsewhere.length)
        body.append(
            createElement('p.note', {}, format.text(texts.notOnMap, formatValue(y, mergeGroups(REST_KEY, elsewhere)))));
}
